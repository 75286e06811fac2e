#pragma once
#include <functional>

// Calls `write` again and again in a child process, kills that at a random moment, and then calls `check`,
// which finds the files whole, old or new. `rounds` times. The child has no thread but the caller's.
void KillWriterAtRandom(int rounds, const std::function<void()>& write, const std::function<void()>& check);

// While it lives, no file of this process can grow beyond `bytes`: writing fails as on a full disk.
class FullDisk {
public:
    explicit FullDisk(unsigned long bytes);
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;
    ~FullDisk();

private:
    unsigned long formerLimit_;
};
