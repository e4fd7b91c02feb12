#pragma once

#include "Platform/Observed.h"
#include "Platform/Trouble.h"

#include <QPointer>
#include <QtQml/qqmlregistration.h>
#include <future>

// What comes of something that a view has asked a model for, which answers later:
//   Outcome { id: saving; onCame: form.close() }
//   PushButton { enabled: !saving.isAwaited; onClicked: people.remove(person, saving) }
//   Trouble { text: saving.trouble }
// It belongs to the view. What comes of it after the view has gone is told to nobody.
class Outcome : public QObject {
    Q_OBJECT
    QML_ELEMENT
    OBSERVED(bool, isAwaited)
    OBSERVED(QString, trouble) // why it failed; empty when it went well, and while it is awaited

public:
    using QObject::QObject;

    Q_INVOKABLE void forget() { set_trouble({}); } // what went wrong the last time

    // It went well. `result` is the record as it is now, or what else was asked for; undefined after a removal.
    Q_SIGNAL void came(const QVariant &result);

    // Waits from now on, and gives what is to be called with the result. Without anybody who waits, nothing is told.
    template <class Result>
    static std::function<void(std::future<Result>)> await(Outcome *outcome)
    {
        if (outcome) {
            outcome->set_trouble({});
            outcome->set_isAwaited(true);
        }
        return [waiting = QPointer(outcome)](std::future<Result> result) {
            if (waiting)
                waiting->take(std::move(result));
        };
    }

private:
    template <class Result>
    void take(std::future<Result> result)
    {
        QVariant value;
        const QString trouble = troubleWith([&] {
            if constexpr (std::is_void_v<Result>)
                result.get();
            else
                value = QVariant::fromValue(result.get());
        });
        set_trouble(trouble);
        set_isAwaited(false);
        if (trouble.isEmpty())
            emit came(value);
    }
};
