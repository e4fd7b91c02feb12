/*
 * Makes Inter at 13 pixels the default font and lets the platform render Qt Quick text.
 */
#include "Themes/Fonts.h"

#include <QFont>
#include <QGuiApplication>
#include <QQuickWindow>

void Fonts::use()
{
    QFont font("Inter");
    font.setPixelSize(13);
    QGuiApplication::setFont(font);
    QQuickWindow::setTextRenderType(QQuickWindow::NativeTextRendering); // small text stays sharp
}
