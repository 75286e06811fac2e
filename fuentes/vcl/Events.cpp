/*
 * Looks up the handler recorded for an event kind, runs it with the event's data and tells whether
 * it ran. Binding at run time adds a record, then has the control listen for the toolkit's event.
 */
#include "vcl/Events.h"

#include "vcl/forms/Forms.h"

namespace {
constexpr int kDrawItem = 16;  // the signature whose result tells nothing
}

bool TControl::DoEvent(eTipoEventos kind, TvclObject* sender, TwxvclEventParams* params) {
    const TwxvclEvent* event = DfmData.BuscaEvento(kind);
    if (!event || !event->Method || !event->Target) return false;
    // Signatures 0, 1 and 4 read nothing from the parameters, so they also run without any.
    if (!params && event->Method.NeedsParams()) return false;
    // Copies: the handler may bind further events, or delete the control.
    const UEventFuncts method = event->Method;
    TvclObject* target = event->Target;
    TwxvclEventParams none;
    const bool called = method(target, sender ? sender : this, params ? *params : none);
    return called && method.Signature() != kDrawItem;
}

bool TControl::AddEvent_RunTime(TvclObject* target, const UEventFuncts& method, eTipoEventos kind) {
    DfmData.Events.Anyade({kind, {}, method, target});
    return CreaEvento_WX(kind);
}

bool TOnEventMng::AddEvent_RunTime(const UEventFuncts& method) {
    if (!owner_) return false;
    // A method bound without an object runs on the owner's form.
    return owner_->AddEvent_RunTime(method.Object ? method.Object : owner_->FormVCL, method, kind_);
}

TOnEventMng::operator bool() const { return owner_ && owner_->DfmData.BuscaEvento(kind_); }
