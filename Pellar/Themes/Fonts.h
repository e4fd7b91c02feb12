#pragma once

// Sets how all windows show text. Each program that has windows calls it once, after making its application object.
namespace Fonts {

void use();

}
