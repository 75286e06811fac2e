/*
 * Lists slow elements in jobs while the tree shows a placeholder for each. Tree_Obten_Hijos enters
 * a job in jobs_, hands its placeholder to the document and starts it. FuncObtenHijosEndArbol_A
 * takes both away again and only then calls back, so that the caller can ask for the children
 * anew. Cancelling goes through Drop as well, but calls nobody.
 */
#include "view/files/BackgroundListing.h"

#include <algorithm>

#include "base/Platform.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/TElementoGPSLoading.h"
#include "files/Warning_VarnoGPS.h"
#include "view/TVisor_VarnoGPS.h"

namespace {
constexpr double kSlowMs = 1000;
constexpr int kWarningSlow = 33006, kWarningNobodyAsks = 33008;
}  // namespace

struct BackgroundListing::Job {
    TElementoGPSLoading* placeholder;  // the document owns it
    Ended ended;
    const void* asker;
    double start;
};

BackgroundListing::BackgroundListing(TVisor_VarnoGPS& view) : view_(view) {}
BackgroundListing::~BackgroundListing() { CancelAll(); }

bool BackgroundListing::Tree_Obten_Hijos(TElementoGPS& e, VectorP<TElementoGPS>& children,
                                         TObtenHijosParams* params, Ended ended, const void* asker) {
    const auto running =
        std::ranges::find(jobs_, &e, [](const Job& job) { return &job.placeholder->target; });
    if (running != jobs_.end()) return children.Anyade(running->placeholder), true;
    if (!ended || !e.CanDoObtenHijos_Adv_Delayed()) return e.ObtenHijos_Adv(children, params), false;

    auto* placeholder = std::make_unique<TElementoGPSLoading>(e, &view_).release();
    view_.Datos().placeholders.Anyade(placeholder);
    children.Anyade(placeholder);
    placeholder->job.EndFunction = FuncObtenHijosEndArbol_A;
    placeholder->job.CallbackData = this;
    // The job's end gets the address of this entry, which a std::list keeps valid while others
    // come and go. It has to be set before Start.
    placeholder->job.EndData = &jobs_.emplace_back(placeholder, std::move(ended), asker, GetTickCountAdvD());
    placeholder->job.Start();
    return true;
}

void BackgroundListing::FuncObtenHijosEndArbol_A(void* listing, void* ended, bool) {
    auto& self = *static_cast<BackgroundListing*>(listing);
    // A copy, as Drop erases the entry. The target is fetched before that, too, as it is reached
    // through the placeholder.
    const Job job = *static_cast<Job*>(ended);
    TElementoGPS& listed = job.placeholder->target;
    self.Drop(std::ranges::find(self.jobs_, job.placeholder, &Job::placeholder));
    if (const double took = GetTickCountAdvD() - job.start; took > kSlowMs)
        Warning_VarnoGPS(kWarningSlow,
                         DString("TElementoGPSLoading, dt=") << int(took) << " elem= " << listed.nombre, 0);
    if (job.ended) return job.ended(listed);
    self.view_.Datos_Modificados(nullptr);
    Warning_VarnoGPS(kWarningNobodyAsks, "FuncObtenHijosEndArbol_A, data1=NULL", 0);
}

void BackgroundListing::Drop(std::list<Job>::iterator job) {
    VectorP<TElementoGPS>& placeholders = view_.Datos().placeholders;
    // Looked up before the entry is erased, as the iterator dies with it.
    const int place = placeholders.Busca_Numero(job->placeholder);
    jobs_.erase(job);
    if (place >= 0) placeholders.Elimina(place);
}

// The jobs run on; their end then finds no callback and reports a change to the view instead.
void BackgroundListing::Tree_Obten_Hijos_ClosedView(const void* asker) {
    for (Job& job : jobs_)
        if (job.asker == asker) job.ended = nullptr;
}

void BackgroundListing::CancelAll() {
    while (!jobs_.empty()) Drop(jobs_.begin());
}

void BackgroundListing::Cancel(const TElementoGPS& e) {
    // Moves on before Drop, which invalidates only the erased entry's iterator. A job goes when
    // `e` is its target or stands anywhere above it.
    for (auto next = jobs_.begin(); next != jobs_.end();) {
        const auto job = next++;
        const TElementoGPS* above = &job->placeholder->target;
        while (above && above != &e) above = above->padre;
        if (above) Drop(job);
    }
}
