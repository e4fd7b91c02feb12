#include "PellarUpdater/UpdateInstaller.h"
#include "PellarUpdater/UpdatePolicy.h"

#include <QFile>

int main(int count, char **words)
{
    UpdatePolicy::set(UpdatePolicy::of("com.pellar.app", PELLAR_UPDATE_HOST, PELLAR_UPDATE_KEY));
    QStringList arguments;
    for (char **word = words; word != words + count; ++word)
        arguments.append(QFile::decodeName(*word));
    return UpdateInstaller::run(arguments);
}
