#pragma once

#include "Formats/Attachment.h"

#include <QStringList>

// Pictures and PDFs as the hosted model takes them: small PNGs, written as Base64.
namespace CloudAttachments {

// One for each picture and each page, in their order. Fails when one can't be read or there are too many. Takes its time.
QStringList pages(const QList<Attachment> &attachments);

}
