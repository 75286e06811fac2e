#pragma once
#include <condition_variable>
#include <mutex>

class TMonitorProc;

// A lock that its owner may take again; each Entra needs its Sale.
class TCriticalSectionZKV {
public:
    void Entra() { mutex_.lock(); }
    void Sale() { mutex_.unlock(); }
    bool TryEntra() {
        Entra();
        return true;
    }  // waits too

private:
    std::recursive_mutex mutex_;
};

// Holds a section until the end of its scope. Without a section it holds nothing.
// The section must outlive it.
class TCriticalSectionZKVEntra {
public:
    explicit TCriticalSectionZKVEntra(TCriticalSectionZKV* section, bool entersNow = true,
                                      TMonitorProc* = nullptr)
        : section_(section) {
        if (entersNow) Entra();
    }
    explicit TCriticalSectionZKVEntra(TCriticalSectionZKV& section, bool entersNow = true,
                                      TMonitorProc* = nullptr)
        : TCriticalSectionZKVEntra(&section, entersNow) {}
    ~TCriticalSectionZKVEntra() { Sale(); }
    TCriticalSectionZKVEntra(const TCriticalSectionZKVEntra&) = delete;
    TCriticalSectionZKVEntra& operator=(const TCriticalSectionZKVEntra&) = delete;

    // Waits for the section; false only when there is none.
    bool Entra(TMonitorProc* = nullptr) {
        if (section_ && !inside_) {
            section_->Entra();
            inside_ = true;
        }
        return section_ != nullptr;
    }
    void Sale() {
        if (inside_) {
            inside_ = false;
            section_->Sale();
        }
    }

private:
    TCriticalSectionZKV* section_;
    bool inside_ = false;
};

// A signal that wakes one waiter and is then used up. It stays on while nobody waits.
class TEventZKV {
public:
    void SetEvent();
    void ResetEvent();
    bool WaitForSingleObject(int ms = -1);  // -1: no limit; true: signalled, false: time-out

private:
    std::mutex mutex_;
    std::condition_variable change_;
    bool active_ = false;
};
