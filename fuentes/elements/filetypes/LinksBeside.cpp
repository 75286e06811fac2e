/*
 * Moves the element's links to the target's folder, and moves them back on destruction through
 * moved_, unless the element's file lies there by then; a relative target leaves them as they are.
 */
#include "elements/filetypes/LinksBeside.h"

#include "elements/TElementoGPS.h"

namespace {

TStringNomFitx FileOf(const TElementoGPS& e) {
    const TElementoGPS* const file = e.GetPersistentElem();
    return file ? file->nombre : TStringNomFitx();
}

}  // namespace

LinksBeside::LinksBeside(TElementoGPS& e, const TStringNomFitx& target) : own_(FileOf(e)), target_(target) {
    if (!Relocate || !target.Path_Absoluto() || MismoPath(own_, target)) return;
    moved_ = &e;
    Relocate(e, own_, target_);
}

LinksBeside::~LinksBeside() {
    if (TElementoGPS* const e = moved_; e && !MismoPath(FileOf(*e), target_)) Relocate(*e, target_, own_);
}
