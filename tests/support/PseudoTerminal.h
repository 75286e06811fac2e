#pragma once
#include <string>

// A serial cable for the length of a test: the program opens Path(), and the test plays the device.
// Bytes pass unchanged. One thread may read while another writes.
class PseudoTerminal {
public:
    PseudoTerminal();
    PseudoTerminal(const PseudoTerminal&) = delete;
    PseudoTerminal& operator=(const PseudoTerminal&) = delete;
    ~PseudoTerminal();

    const std::string& Path() const { return path_; }
    bool Write(const std::string& bytes);  // false: nobody reads any more
    // Both give what has come so far when nothing comes for `ms`.
    std::string Read(size_t count, int ms = 5000);
    std::string ReadUntil(const std::string& end, int ms = 5000);  // with the end
    int Baud() const;                                              // as the program set it
    bool Heard() const;                                            // it has taken all that was written
    void Unplug();  // no other test gets its name while this lives

private:
    int device_ = -1, port_ = -1;  // the port is held open, so that the program may come and go
    std::string path_;
};
