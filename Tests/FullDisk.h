#pragma once

#include <csignal>
#include <sys/resource.h>

// While it lives, no file of this program can grow above the room that is left, in bytes. Nothing may be printed meanwhile.
class FullDisk {
public:
    explicit FullDisk(rlim_t room = 0) : handler_(std::signal(SIGXFSZ, SIG_IGN))
    {
        ::getrlimit(RLIMIT_FSIZE, &limit_);
        const rlimit full{.rlim_cur = room, .rlim_max = limit_.rlim_max};
        ::setrlimit(RLIMIT_FSIZE, &full);
    }
    FullDisk(const FullDisk &) = delete;
    ~FullDisk()
    {
        ::setrlimit(RLIMIT_FSIZE, &limit_);
        std::signal(SIGXFSZ, handler_);
    }

private:
    void (*const handler_)(int);
    rlimit limit_;
};
