#pragma once

#include "Kit/Window.h"
#include "Library/Bundles/KnowledgeLibrary.h"

// The windows that show one knowledge bundle each. They close with their workspace.
class BundleWindows : public QObject {
    Q_OBJECT

public:
    // Those of the program.
    static BundleWindows &shared();

    // A bundle that is in a window already isn't opened again.
    void show(const ListedBundle &listed, const Workspace &workspace);

private:
    BundleWindows();
    void end(const Window *window);

    struct Open {
        QString workspace, bundle; // its handle, and the bundle's key
        Window *window;
    };
    QList<Open> open_;
    int step_ = 0; // how far from the middle of the screen the last one was put
};
