/*
 * Copies, frees and calls stored callbacks; a chain is copied and deleted recursively through the
 * next pointer that each event owns.
 */
#include "base/System.h"

#include <utility>

TFuncEvent::TFuncEvent(const TFuncEvent& o) { *this = o; }

TFuncEvent& TFuncEvent::operator=(const TFuncEvent& o) {
    if (this == &o) return *this;
    Func = o.Func;
    Object = o.Object;
    Data1 = o.Data1;
    Data2 = o.Data2;
    Data3 = o.Data3;
    SetNext(o);
    return *this;
}

TFuncEvent::~TFuncEvent() { delete Siguiente; }

void TFuncEvent::SetNext(const TFuncEvent& o) {
    // The copy comes first: o may be a part of the chain that goes.
    TFuncEvent* fresh = o.Siguiente ? new TFuncEvent(*o.Siguiente) : nullptr;
    delete std::exchange(Siguiente, fresh);
}

void TFuncEvent::operator()(void* p) {
    DString error;
    DoFunc(p, error);
}

void TFuncEvent::DoFunc(void* p, DString& error) {
    if (Func) {
        TParamsFuncEvent params{Object, p, error, this};
        Func(params);
        error = params.Error;
    }
    // Comes last, since nothing of the event may be touched afterwards; the error text has already
    // gone back to the caller's variable.
    if (DeletesItself) delete this;
}
