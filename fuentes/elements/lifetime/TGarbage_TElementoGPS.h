#pragma once
#include <functional>
#include <memory>
#include <utility>
#include <vector>

class TElementoGPS;

// Elements that were taken out of the tree and that other code may still be using: each is deleted 30 seconds
// later, or when nobody blocks it any more. Main thread only.
class TGarbage_TElementoGPS {
public:
    TGarbage_TElementoGPS();
    ~TGarbage_TElementoGPS();

    void Push(TElementoGPS& e);                  // takes it over; call its PreDelete before. Twice is once.
    void TimerBeat();                            // to be called every second
    void Vacia() { std::exchange(elems_, {}); }  // deletes all at once
    int Numero() const { return int(elems_.size()); }

    std::function<double()> Clock;  // milliseconds; the machine's clock

private:
    struct TElemToDelete {
        std::unique_ptr<TElementoGPS> elemento;
        double tick;
    };
    std::vector<TElemToDelete> elems_;  // the oldest first
};
