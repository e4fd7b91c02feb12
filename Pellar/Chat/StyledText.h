#pragma once

#include <QList>
#include <QString>

// How a stretch of text is meant to look.
struct TextStyle {
    bool isBold = false;
    bool isItalic = false;
    bool isUnderlined = false;
    bool isStruck = false;
    bool isCode = false;
    bool isHeading = false;
    QString link{};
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
