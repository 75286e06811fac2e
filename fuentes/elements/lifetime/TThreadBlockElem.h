#pragma once
#include <thread>

class TElementoGPS;

// Holds an element for reading or writing until the end of its scope.
//
// Any number may read, or one thread write; a thread never waits for itself. Who can't have the element
// within ten seconds raises warning 13001 (writing) or 13002 (reading) and takes it all the same; those that
// held it then hold nothing. `deb` names the caller in that warning.
//
// For one operation at a time, never for each point: all blocks share one lock.
class TThreadBlockElem {
public:
    TThreadBlockElem(const TElementoGPS& e, bool write, const char* deb = nullptr)
        : TThreadBlockElem(&e, write, deb) {}
    // null: holds nothing
    TThreadBlockElem(const TElementoGPS* e, bool write, const char* deb = nullptr);
    ~TThreadBlockElem();
    TThreadBlockElem(const TThreadBlockElem&) = delete;
    TThreadBlockElem& operator=(const TThreadBlockElem&) = delete;

    static inline int WaitMs = 10000;
    static bool IsBlocked(const TElementoGPS& e);  // somebody holds it
    static void LetGo(const TElementoGPS& e);      // the element goes: nobody holds it any more

private:
    bool Hinders(const TThreadBlockElem& other) const;
    void Entra();
    void Sale();

    const TElementoGPS* element_;  // under the lock, as all that follows
    const bool writing_;
    const std::thread::id thread_ = std::this_thread::get_id();
    TThreadBlockElem *previous_ = nullptr, *next_ = nullptr;  // all blocks held
};
