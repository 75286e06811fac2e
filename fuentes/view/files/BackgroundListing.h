#pragma once
#include <functional>
#include <list>
#include <memory>

#include "base/Vectors.h"

class TElementoGPS;
class TVisor_VarnoGPS;
struct TObtenHijosParams;

// Lists the children of slow elements (folders, devices) for the data tree without keeping the window
// waiting.
class BackgroundListing {
public:
    using Ended = std::function<void(TElementoGPS& listed)>;

    explicit BackgroundListing(TVisor_VarnoGPS& view);
    ~BackgroundListing();

    // Appends the children, and answers false. Or, with `ended` and a slow element, appends a placeholder and
    // answers true: `ended` is called when they can be listed at once. An element has one job at a time.
    bool Tree_Obten_Hijos(TElementoGPS& e, VectorP<TElementoGPS>& children, TObtenHijosParams* params,
                          Ended ended, const void* asker);
    void Tree_Obten_Hijos_ClosedView(const void* asker);  // that one isn't called back any more
    void CancelAll();                                     // and waits for their ends
    void Cancel(const TElementoGPS& e);                   // it is about to go, with all below it

private:
    struct Job;
    static void FuncObtenHijosEndArbol_A(void* listing, void* job, bool);
    void Drop(std::list<Job>::iterator job);

    TVisor_VarnoGPS& view_;
    std::list<Job> jobs_;
};
