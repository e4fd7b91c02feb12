#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/syscall.h>
#include <unistd.h>

// The home folder may lie on a file server, where only a file that is open for writing can be locked for oneself, and only one that is open
// for reading together with others. Here all disks are like that.
extern "C" int flock(int file, int operation) noexcept
{
    const int mode = ::fcntl(file, F_GETFL) & O_ACCMODE;
    if (((operation & LOCK_EX) && mode == O_RDONLY) || ((operation & LOCK_SH) && mode == O_WRONLY)) {
        errno = EBADF;
        return -1;
    }
    return int(::syscall(SYS_flock, file, operation));
}
