#include "Themes/Plate.h"

#include <QQuickWindow>
#include <gtest/gtest.h>

// It is drawn as one piece first and then as three.
TEST(Plate, GrowsOnTheScreen)
{
    QQuickWindow window;
    window.resize(200, 50);
    Plate plate(window.contentItem());
    plate.setPosition({20, 10});
    plate.setSize({4, 20});
    plate.set_radius(8);
    plate.set_fill({.top = Qt::red, .bottom = Qt::red});
    window.show();
    EXPECT_FALSE(window.grabWindow().isNull());
    plate.setWidth(150);
    const QImage drawn = window.grabWindow();
    for (const int x : {30, 90, 160})
        EXPECT_EQ(drawn.pixelColor(x, 20), QColor(Qt::red)) << x;
    EXPECT_NE(drawn.pixelColor(5, 5), QColor(Qt::red));
}
