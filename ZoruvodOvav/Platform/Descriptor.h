#pragma once

#include <unistd.h>
#include <utility>

// An open file, pipe or the like of the system; closed with its owner. Negative when there is none.
struct Descriptor {
    int number = -1;

    Descriptor() = default;
    explicit Descriptor(int opened) : number(opened) { }
    Descriptor(Descriptor &&other) noexcept : number(std::exchange(other.number, -1)) { }
    Descriptor &operator=(Descriptor &&other) noexcept
    {
        std::swap(number, other.number);
        return *this;
    }
    ~Descriptor() { close(); }

    bool isOpen() const { return number >= 0; }
    void close()
    {
        if (isOpen())
            ::close(std::exchange(number, -1));
    }
};
