#include "Themes/Plate.h"

#include <QQuickWindow>
#include <gtest/gtest.h>

// It is drawn as one piece first and then as three.
TEST(Plate, GrowsOnTheScreen)
{
    QQuickWindow window;
    window.resize(200, 50);
    Plate plate(window.contentItem());
    plate.setSize({4, 20});
    plate.set_radius(8);
    plate.set_fill({.top = Qt::red, .bottom = Qt::red});
    window.show();
    EXPECT_FALSE(window.grabWindow().isNull());
    plate.setWidth(150);
    EXPECT_EQ(window.grabWindow().pixelColor(140, 10), QColor(Qt::red));
}
