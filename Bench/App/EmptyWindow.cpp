#include <QGuiApplication>
#include <QQuickWindow>

// The plainest program with a window of its kind.
int main(int count, char **words)
{
    QGuiApplication application(count, words);
    QQuickWindow window;
    window.resize(1190, 740);
    window.show();
    return application.exec();
}
