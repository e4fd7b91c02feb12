#pragma once

#include <QImage>

// Grey pictures that can be laid side by side without a seam. Made at the first use.
namespace Textures {

const QImage &grain();
const QImage &cloud();
const QImage &paper();

}
