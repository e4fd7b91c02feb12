#pragma once

#include <QDateTime>

// The time of day that this process sees, until the object goes. What measures how long something takes goes on as ever.
class MovedClock {
public:
    ~MovedClock();
    void set(const QDateTime &now);
};
