#pragma once

#include <mutex>

// What a session has read: content that others wrote, which may try to steer it, and the user's private content, which mustn't
// leave. Shared by all that works for the session. A mark is never taken back.
class OutsideContent {
public:
    explicit OutsideContent(bool outside = false, bool privately = false) : outside_(outside), privately_(privately) { }

    bool outside() const
    {
        const std::lock_guard lock(mutex_);
        return outside_;
    }
    bool privately() const
    {
        const std::lock_guard lock(mutex_);
        return privately_;
    }
    void mark(bool outside, bool privately)
    {
        const std::lock_guard lock(mutex_);
        outside_ |= outside;
        privately_ |= privately;
    }
    // Takes over what another session has read.
    void mark(const OutsideContent &other) { mark(other.outside(), other.privately()); }

    // What a drone has read in files mustn't leave either, as long as it works. That is its own affair: nobody takes it over.
    bool files() const
    {
        const std::lock_guard lock(mutex_);
        return files_;
    }
    void markFiles()
    {
        const std::lock_guard lock(mutex_);
        files_ = true;
    }

private:
    mutable std::mutex mutex_;
    bool outside_;
    bool privately_;
    bool files_ = false;
};
