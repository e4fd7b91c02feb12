#pragma once

#include <functional>
#include <linux/capability.h>
#include <linux/securebits.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

// Does the work on a thread of its own, to which every file is closed that its mode closes: tests may run as root, the program doesn't.
inline void asOrdinaryUser(const std::function<void()> &work)
{
    std::thread([&] {
        ::prctl(PR_SET_SECUREBITS, SECBIT_NOROOT); // for the programs that it starts
        __user_cap_header_struct version{.version = _LINUX_CAPABILITY_VERSION_3};
        __user_cap_data_struct none[2]{};
        ::syscall(SYS_capset, &version, none);
        work();
    }).join();
}
