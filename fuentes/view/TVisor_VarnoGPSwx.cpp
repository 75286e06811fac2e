/*
 * Runs the view's deferred calls through the toolkit and ties its drawing context to the
 * controller. Post hands a call to Calls, which keeps it in a list until the toolkit comes back to
 * Run. A new view takes the place of Protocolo's host if that is free, and gives it up when it
 * goes.
 */
#include "view/TVisor_VarnoGPSwx.h"

#include <list>
#include <mutex>

#include "devices/TProtocolos.h"
#include "vcl/TControl.h"

// The calls that wait. They go with this object, and the control layer drops what it holds for it.
class TVisor_VarnoGPSwx::Calls : public TBasePostExecute {
public:
    void Add(std::function<void()> call, int delayMs) {
        const std::scoped_lock lock(mutex_);
        // A std::list never moves its elements, so the address given to PostExecuteF stays good
        // while other calls come and go.
        Waiting& added = waiting_.emplace_back(std::move(call));
        added.place = std::prev(waiting_.end());
        PostExecuteF(UEventFuncts(&Calls::Run, this), &added, delayMs);
    }

private:
    struct Waiting {
        explicit Waiting(std::function<void()> what) : call(std::move(what)) {}
        std::function<void()> call;
        std::list<Waiting>::iterator place;
    };

    void Run(void* data) {
        Waiting& due = *static_cast<Waiting*>(data);
        // The call is taken out and its entry erased before it runs, with the mutex free again, so
        // it may itself Post another one without a deadlock.
        const std::function<void()> call = std::move(due.call);
        {
            const std::scoped_lock lock(mutex_);
            waiting_.erase(due.place);
        }
        call();
    }

    std::mutex mutex_;
    std::list<Waiting> waiting_;
};

TVisor_VarnoGPSwx::TVisor_VarnoGPSwx() : TVisor_VarnoGPS(context), calls_(std::make_unique<Calls>()) {
    context.onPush = [this] { Empila_Vista_Previa(); };
    context.onSelect = [this](const TRectIG& pixels, const TPointIG&) { Selecciona_Rect(pixels); };
    if (!Protocolo.host) Protocolo.host = this;
}

TVisor_VarnoGPSwx::~TVisor_VarnoGPSwx() {
    if (Protocolo.host == this) Protocolo.host = nullptr;
    ShutDown();
}

void TVisor_VarnoGPSwx::Post(std::function<void()> call, int delayMs) {
    calls_->Add(std::move(call), delayMs);
}
