#pragma once

#include <QList>
#include <QString>
#include <optional>

// Recordings, and several of them as one programme. It takes its time: never on the main thread.
namespace AudioClip {

// Fails when there is no sound in the file.
double seconds(const QString &file);

struct Recording {
    QString file;
    double pause = 0; // the silence after it, in seconds
};
// Joins voice recordings to an M4A file, evened in loudness. Music goes under them: lower while somebody speaks, begun anew as often as it
// has to be, and faded out at the end. Takes the place of any file there when all is done. Gives the length in seconds.
double mix(const QList<Recording> &voices, const std::optional<QString> &music, const QString &file);

}
