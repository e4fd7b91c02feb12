#pragma once

#include <QMetaType>
#include <QString>

// What is heard of a dictation.
struct DictatedWords {
    Q_GADGET
    Q_PROPERTY(QString words READ words)
    Q_PROPERTY(bool isSettled READ isSettled)
public:
    QString settled; // done with
    QString unsettled; // the guess at what follows, which may still change

    QString words() const { return settled.isEmpty() || unsettled.isEmpty() ? settled + unsettled : settled + ' ' + unsettled; }
    bool isSettled() const { return unsettled.isEmpty(); }
    bool operator==(const DictatedWords &) const = default;
};
