#include <wx/app.h>

#include <deque>
#include <mutex>

#include "vcl/TTimer.h"

// One queue for the whole program: calls posted by any thread, in their order, taken out on the main thread.
// A call leaves it when the object that posted it or the one that it is for is deleted.

namespace {

struct Llamada {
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
    std::deque<Llamada> calls;
    std::vector<TTimerPE*> timers;
    const wxAppConsole* awake = nullptr;  // the application that will take the next call
};

// Never destroyed: objects that live as long as the program look into it when they go.
Cola& La_Cola() {
    static auto* cola = new Cola;
    return *cola;
}

// A call that waits for its time. It is made, started and deleted on the main thread; the call in it may be
// dropped before.
class TTimerPE : public wxTimer {
public:
    explicit TTimerPE(Llamada c) : call(std::move(c)) {
        Cola& cola = La_Cola();
        const std::scoped_lock lock(cola.lock);
        cola.timers.push_back(this);
    }
    ~TTimerPE() override {
        Cola& cola = La_Cola();
        const std::scoped_lock lock(cola.lock);
        std::erase(cola.timers, this);
    }
    void Notify() override {
        const Llamada now = std::move(call);
        delete this;
        now();
    }
    Llamada call;
};

void Arranca_Timer(Llamada call) {
    const int delay = call.delay;
    (new TTimerPE(std::move(call)))->StartOnce(delay);
}

void Ejecuta_Siguiente();

void Despierta(Cola& cola) {  // locked
    if (!wxTheApp || cola.awake == wxTheApp || cola.calls.empty()) return;
    cola.awake = wxTheApp;
    wxTheApp->CallAfter([] { Ejecuta_Siguiente(); });
}

// One call an event: a call that opens a dialog leaves the others to the dialog's own loop.
void Ejecuta_Siguiente() {
    Cola& cola = La_Cola();
    std::unique_lock lock(cola.lock);
    cola.awake = nullptr;
    if (cola.calls.empty()) return;
    Llamada call = std::move(cola.calls.front());
    cola.calls.pop_front();
    Despierta(cola);
    lock.unlock();
    if (call.delay > 0)
        Arranca_Timer(std::move(call));
    else
        call();
}

template <class Condition>
void Descarta(Condition dropped) {
    Cola& cola = La_Cola();
    const std::scoped_lock lock(cola.lock);
    std::erase_if(cola.calls, dropped);
    for (TTimerPE* t : cola.timers)
        if (dropped(t->call)) t->call.method = {};
}

}  // namespace

TvclObject::~TvclObject() {
    Descarta([this](const Llamada& c) { return c.target == this || c.poster == this; });
}

void TControl::PostExecuteF(const UEventFuncts& method, void* data, int delay, TvclObject* target) {
    Llamada call{this, target ? target : this, method, data, delay};
    if (delay > 0 && wxTheApp && wxIsMainThread()) return Arranca_Timer(std::move(call));
    Cola& cola = La_Cola();
    const std::scoped_lock lock(cola.lock);
    cola.calls.push_back(std::move(call));
    Despierta(cola);
}

void TControl::CancelPostExecuteF(const UEventFuncts&, void*) {
    Descarta([this](const Llamada& c) { return c.target == this && c.delay > 0; });
}

TvclObject* TTimer::Creat(TControl*) {
    Interval = DatosDFM.Interval;
    Enabled = DatosDFM.Enabled;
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
