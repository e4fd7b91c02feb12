#pragma once

#include "Connectors/Desktop/GLibWork.h"
#include "Connectors/Desktop/MailStore.h"

#include <camel/camel.h>

namespace LetterText {

// Adds what a person reads of a letter, and the names of what is attached.
void read(CamelMimePart *part, Letter &letter, const GLibWork &work);

}
