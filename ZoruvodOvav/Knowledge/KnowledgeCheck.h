#pragma once

#include "Knowledge/KnowledgeBundle.h"

// What is wrong with a bundle, or could be better, in sentences.
namespace Knowledge {

struct Problems {
    QStringList breaks; // documents that don't keep to the format
    QStringList advice;
};
Problems problems(const KnowledgeBundle &bundle);

}
