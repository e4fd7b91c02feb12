#pragma once

#include <QQmlEngine>

// How wide the titles in a row of tabs may be.
class BrowserTabLayout : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    // For so many tabs in this width: 0 where only their icons fit, undefined where not even these do.
    Q_INVOKABLE static QVariant title(int tabs, qreal width)
    {
        static constexpr qreal face = 50, gap = 2, widest = 132, narrowest = 20; // the face is icon and close button
        const int count = std::max(tabs, 1);
        const qreal each = (width - gap * (count - 1)) / count;
        if (each < face)
            return {};
        const qreal title = std::min(each - face, widest);
        return title < narrowest ? 0 : title;
    }
};
