#include "Screen.h"

#include <QSignalSpy>

TEST(TimeField, IsSetPartByPart)
{
    Screen screen("Kit/TimeField", {{"name", "Start"}, {"hasDate", true}, {"value", QDateTime({2027, 1, 31}, {23, 59})}});
    QObject *field = screen.window.rootObject();
    const QSignalSpy chosen(field, SIGNAL(chose(QDateTime)));
    const auto after = [&](const char *part, const std::function<void()> &act) {
        screen.press(QString("Start, ") + part);
        act();
        field->setProperty("value", chosen.last().first());
        return chosen.last().first().toDateTime().toString("yyyy-MM-dd hh:mm");
    };
    const auto key = [&](Qt::Key key) { return [&screen, key] { QTest::keyClick(&screen.window, key); }; };
    EXPECT_EQ(after("month", [&] { screen.type("2"); }), "2027-02-28 23:59"); // it has no 31st
    EXPECT_EQ(after("day", key(Qt::Key_Up)), "2027-02-01 23:59");
    EXPECT_EQ(after("minute", key(Qt::Key_Up)), "2027-02-01 23:00");
    EXPECT_EQ(after("minute", [&] { screen.type("7"); }), "2027-02-01 23:07");
    QKeyEvent persian(QEvent::KeyPress, 0, {}, "۸");
    EXPECT_EQ(after("minute", [&] { QCoreApplication::sendEvent(&screen.window, &persian); }), "2027-02-01 23:08");
    EXPECT_EQ(after("year", [&] { screen.type("2030"); }), "2030-02-01 23:08");
    after("day", [&] { screen.type("31"); });
    EXPECT_EQ(after("month", [&] { screen.type("12"); }), "2030-12-31 23:08");

    const QDateTime now({2031, 1, 1}, {9, 59, 30}), next({2031, 1, 1}, {10, 0});
    field->setProperty("earliest", now);
    screen.window.rootObject()->setFocus(false);
    EXPECT_EQ(chosen.last().first().toDateTime(), next); // one that hasn't passed when the form is saved
}

TEST(TimeField, TakesTheUsersOwnWordForTheHalfOfTheDay)
{
    const QScopeGuard back([usual = QLocale()] { QLocale::setDefault(usual); });
    QLocale::setDefault(QLocale(QLocale::Greek));
    Screen screen("Kit/TimeField", {{"name", "Start"}, {"value", QDateTime({2027, 1, 31}, {5, 30})}});
    const QSignalSpy chosen(screen.window.rootObject(), SIGNAL(chose(QDateTime)));
    screen.press("Start, half of the day");
    for (const auto &[letter, hour] : {std::pair("μ", 17), {"π", 5}, {"p", 17}}) {
        QKeyEvent key(QEvent::KeyPress, 0, {}, letter);
        QCoreApplication::sendEvent(&screen.window, &key);
        EXPECT_EQ(chosen.last().first().toDateTime().time().hour(), hour) << letter;
    }
}
