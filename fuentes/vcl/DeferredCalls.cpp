#include <wx/app.h>

#include <deque>
#include <mutex>

#include "vcl/TTimer.h"

// One queue for the whole program: calls posted by any thread, in their order, taken out on the main thread.
// A call leaves it when the object that posted it or the one that it is for is deleted.

namespace {

struct DeferredCall {
    TvclObject *poster, *target;
    UEventFuncts method;  // none: dropped
    void* data;
    int delay;

    void operator()() const {
        TwxvclEventParams none;
        method(target, static_cast<TvclObject*>(data), none);
    }
};

class TTimerPE;

struct Cola {
    std::mutex lock;
    std::deque<DeferredCall> calls;
    std::vector<TTimerPE*> timers;
    const wxAppConsole* awake = nullptr;  // the application that will take the next call
};

// Never destroyed: objects that live as long as the program look into it when they go.
Cola& TheQueue() {
    static auto* tail = new Cola;
    return *tail;
}

// A call that waits for its time. It is made, started and deleted on the main thread; the call in it may be
// dropped before.
class TTimerPE : public wxTimer {
public:
    explicit TTimerPE(DeferredCall c) : call(std::move(c)) {
        Cola& tail = TheQueue();
        const std::scoped_lock lock(tail.lock);
        tail.timers.push_back(this);
    }
    ~TTimerPE() override {
        Cola& tail = TheQueue();
        const std::scoped_lock lock(tail.lock);
        std::erase(tail.timers, this);
    }
    void Notify() override {
        const DeferredCall now = std::move(call);
        delete this;
        now();
    }
    DeferredCall call;
};

void StartTimer(DeferredCall call) {
    const int delay = call.delay;
    (new TTimerPE(std::move(call)))->StartOnce(delay);
}

void RunNext();

void Wake(Cola& tail) {  // locked
    if (!wxTheApp || tail.awake == wxTheApp || tail.calls.empty()) return;
    tail.awake = wxTheApp;
    wxTheApp->CallAfter([] { RunNext(); });
}

// One call an event: a call that opens a dialog leaves the others to the dialog's own loop.
void RunNext() {
    Cola& tail = TheQueue();
    std::unique_lock lock(tail.lock);
    tail.awake = nullptr;
    if (tail.calls.empty()) return;
    DeferredCall call = std::move(tail.calls.front());
    tail.calls.pop_front();
    Wake(tail);
    lock.unlock();
    if (call.delay > 0)
        StartTimer(std::move(call));
    else
        call();
}

template <class Condition>
void Discard(Condition dropped) {
    Cola& tail = TheQueue();
    const std::scoped_lock lock(tail.lock);
    std::erase_if(tail.calls, dropped);
    for (TTimerPE* t : tail.timers)
        if (dropped(t->call)) t->call.method = {};
}

}  // namespace

TvclObject::~TvclObject() {
    Discard([this](const DeferredCall& c) { return c.target == this || c.poster == this; });
}

void TControl::PostExecuteF(const UEventFuncts& method, void* data, int delay, TvclObject* target) {
    DeferredCall call{this, target ? target : this, method, data, delay};
    if (delay > 0 && wxTheApp && wxIsMainThread()) return StartTimer(std::move(call));
    Cola& tail = TheQueue();
    const std::scoped_lock lock(tail.lock);
    tail.calls.push_back(std::move(call));
    Wake(tail);
}

void TControl::CancelPostExecuteF(const UEventFuncts&, void*) {
    Discard([this](const DeferredCall& c) { return c.target == this && c.delay > 0; });
}

TvclObject* TTimer::Creat(TControl*) {
    Interval = DfmData.Interval;
    Enabled = DfmData.Enabled;
    return this;
}

TTimer::TIntervalMng& TTimer::TIntervalMng::operator=(int ms) {
    ms_ = std::max(ms, 1);
    if (timer_.Enabled) timer_.Start(ms_);
    return *this;
}

TTimer::TEnabledMng& TTimer::TEnabledMng::operator=(bool runs) {
    if (runs == runs_) return *this;
    runs_ = runs;
    if (runs)
        timer_.Start(timer_.Interval);
    else
        timer_.Stop();
    return *this;
}
