#include "PellarUpdater/ReplacedProgram.h"
#include "PellarUpdater/UpdatePolicy.h"

#include <cstdio>

// Starts as the application does.
int main(int, char **words)
{
    UpdatePolicy::set(UpdatePolicy::of("com.pellar.app", "127.0.0.1:1", {}));
    std::puts("The old build starts.");
    std::fflush(stdout);
    ReplacedProgram::giveWay(words);
    std::puts("It goes on.");
}
