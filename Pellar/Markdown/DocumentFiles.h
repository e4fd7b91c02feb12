#pragma once

#include "Platform/Record.h"

#include <QHash>

// The files that lie beside a document, for the pictures that it shows. None but these are found, whatever it names.
struct DocumentFiles {
    Q_GADGET
    FIELD(QString, document) // its name: its path among the files, without ".md"
public:
    QHash<QString, QString> files{}; // each file's path, by its name in small letters

    // What a reference means that stands in the document; empty when there is no such file.
    Q_INVOKABLE QString file(const QString &written) const;

    bool operator==(const DocumentFiles &) const = default;
};
