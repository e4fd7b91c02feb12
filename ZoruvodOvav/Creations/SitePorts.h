#pragma once

#include <QList>
#include <QString>

// Which port each site has had on this computer. Browsers keep what was saved in a site by its address, so each keeps its own.
namespace SitePorts {

// The ports from `first` on that the site in a folder may take, the best first: its own, then those that no other has had.
QList<int> choices(const QString &folder, int first, int count);
void note(int port, const QString &folder);
// The folder of the site that had this port last, or empty.
QString folderAt(int port);

}
