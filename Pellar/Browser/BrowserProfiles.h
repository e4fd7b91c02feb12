#pragma once

#include <QString>
#include <optional>

// Where the pages of each workspace's browser keep what they keep: cookies, files, settings. Each workspace has a store of its own.
namespace BrowserProfiles {

// The name of a workspace's store, by the workspace's handle. It gets one the first time.
QString name(const QString &workspace);

// Makes its folder, which nobody but the user may read: cookies lie there in the clear.
void makeFolder(const QString &name);

// Whether the engine has files of a store open, or of any. It closes them in threads of its own, when all is written.
bool isOpen(const QString &name = {});

// For a workspace that was deleted. No page may use its store any more.
void remove(const QString &workspace);

}
