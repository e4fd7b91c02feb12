#include "PellarUpdater/Release/Release.h"
#include "PellarUpdater/UpdatePolicy.h"
#include "Platform/Trouble.h"

#include <QDir>

// release Pellar.app KEY HOST SITE
int main(int count, char **words)
{
    if (count != 5)
        qFatal("release Pellar.app KEY HOST SITE");
    const QString trouble = troubleWith([words] {
        const AppBundle bundle{QDir().absoluteFilePath(words[1])};
        UpdatePolicy::set({.identifier = bundle.readInfo().identifier.value_or("")});
        Release::sign(bundle, words[2]);
        Release::publish(bundle, words[3], QDir().absoluteFilePath(words[4]));
    });
    if (!trouble.isEmpty())
        qCritical("%s", qPrintable(trouble));
    return trouble.isEmpty() ? 0 : 1;
}
