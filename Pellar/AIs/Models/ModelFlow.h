#pragma once

#include "Platform/Record.h"

#include <QStringList>

// What kinds of content a model takes and gives.
struct ModelFlow {
    Q_GADGET
    FIELD(QStringList, inputs)
    FIELD(QStringList, outputs)
    Q_PROPERTY(QString words READ words)
public:
    // The kinds as vendors write them, in any order.
    static ModelFlow of(const QStringList &inputs, const QStringList &outputs);

    // "Takes text and PDF; gives text"
    QString words() const;
    static QString symbol(const QString &kind);
    bool operator==(const ModelFlow &) const = default;
};
