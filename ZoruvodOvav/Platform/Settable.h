#pragma once

#include <QObject>

// One property of an observable object that views and other objects may set, too. Setting the value it already has tells nobody.
#define SETTABLE(Type, name, ...)                                         \
    Q_PROPERTY(Type name READ name WRITE set_##name NOTIFY name##Changed) \
public:                                                                   \
    const Type &name() const                                              \
    {                                                                     \
        return name##_;                                                   \
    }                                                                     \
    void set_##name(const Type &value)                                    \
    {                                                                     \
        if (name##_ == value)                                             \
            return;                                                       \
        name##_ = value;                                                  \
        emit name##Changed();                                             \
    }                                                                     \
    Q_SIGNAL void name##Changed();                                        \
                                                                          \
private:                                                                  \
    Type name##_{__VA_ARGS__};
