#pragma once

#include <QSet>
#include <mutex>

class ChildProgram;

// Programs that run now, to reach all of them at once. From any thread.
class RunningPrograms {
public:
    void add(ChildProgram *program);
    void remove(ChildProgram *program); // before it is let go
    void signal(int number);

private:
    std::mutex mutex_;
    QSet<ChildProgram *> programs_;
};
