#pragma once

#include "Platform/Record.h"

#include <QList>

// How a stretch of text is meant to look.
struct TextStyle {
    Q_GADGET
    FIELD(bool, isBold)
    FIELD(bool, isItalic)
    FIELD(bool, isUnderlined)
    FIELD(bool, isStruck)
    FIELD(bool, isCode)
    FIELD(bool, isHeading)
    FIELD(QString, link)
public:
    bool operator==(const TextStyle &) const = default;
};

// A text whose stretches may be styled differently.
struct StyledText {
    struct Run {
        qsizetype start = 0;
        qsizetype length = 0;
        TextStyle style{};
        qsizetype end() const { return start + length; }
        bool operator==(const Run &) const = default;
    };

    QString text{};
    QList<Run> runs{}; // all of the text, in order; neighbours differ in style

    void append(const QString &words, const TextStyle &style = {});
    bool operator==(const StyledText &) const = default;
};
