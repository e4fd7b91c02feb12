#pragma once

#include <exception>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <unistd.h>

// For the programs that read documents: a small one can ask for more memory than there is. Then it ends no more than them.
inline void limitReader()
{
#ifndef __SANITIZE_ADDRESS__ // which needs far more
    constexpr rlim_t most = 2'000'000'000; // bytes
    const rlimit memory{most, most};
    ::setrlimit(RLIMIT_AS, &memory);
#endif
    ::prctl(PR_SET_DUMPABLE, 0); // nobody wants to read what they held
    std::set_terminate([] { ::_exit(2); }); // as when the memory is full
}
