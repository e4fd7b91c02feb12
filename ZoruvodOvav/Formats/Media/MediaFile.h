#pragma once

#include <QSize>
#include <QStringList>
#include <optional>

// Files of sound and film, which ffmpeg and ffprobe read. Both go by what is in a file: one that is called "film.mp4" may be a list of
// other files, and would show those to whoever may read only the list.
namespace MediaFile {

// The arguments that name the file to either program, behind the options for reading it. Fails for what holds neither sound nor film.
QStringList input(const QString &file);

struct Facts {
    double seconds = 0;
    std::optional<QSize> picture{}; // of the first film in it, as it is shown
    double pictureSeconds = 0; // the sound may go on
    bool hasSound = false;
};
Facts facts(const QString &file);

}
