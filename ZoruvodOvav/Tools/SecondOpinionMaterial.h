#pragma once

#include "Formats/Attachment.h"

#include <QList>

namespace SecondOpinion {

// What a reviewing model is shown.
struct Material {
    QString text;
    QList<Attachment> pictures;
    bool operator==(const Material &) const = default;
};

}
