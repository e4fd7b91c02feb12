#pragma once

#include <QObject>
#include <QVariant>
#include <QtQml/qqmlregistration.h>

// The record that a page is about: the one that was chosen when it was made. It follows that one's changes. When somebody else
// is chosen, or nobody, the page keeps its own until it has gone. (A property of a view wouldn't: it looks up the chosen one each time.)
//   KeptRecord { id: own; chosen: view.personnel.agent }    own.record.name
class KeptRecord : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QVariant chosen READ chosen WRITE setChosen NOTIFY chosenChanged)
    Q_PROPERTY(QVariant record READ record NOTIFY recordChanged) // undefined when nobody was chosen

public:
    using QObject::QObject;

    const QVariant &chosen() const { return chosen_; }
    void setChosen(const QVariant &chosen);
    const QVariant &record() const { return record_; }
    Q_SIGNAL void chosenChanged();
    Q_SIGNAL void recordChanged();

private:
    QVariant chosen_, record_;
};
