/*
 * Runs the listing of an element's children as a job and turns its progress into a line of the
 * tree. The job reports to `monitor`, from which Caption builds the text that Pinta_TreeItem
 * draws.
 */
#include "document/TElementoGPSLoading.h"

#include "drawing/IDC.h"
#include "files/translations/TIdiomaDef.h"

namespace {

constexpr int kIcon = 64;

// The element keeps what it finds; the tree asks again.
bool func_obten_hijos_th(void* element, DString&, TMonitorProc* monitor) {
    VectorP<TElementoGPS> children(10, 10, false);
    TObtenHijosParams request{.monitor = monitor};
    static_cast<TElementoGPS*>(element)->ObtenHijos_Adv(children, &request);
    return true;
}

}  // namespace

TElementoGPSLoading::TElementoGPSLoading(TElementoGPS& listed, TElementoGPS* parent)
    : TElementoGPS(OBJ_Other, parent), target(listed), job(func_obten_hijos_th, &listed) {
    nombre = PtrIdiomaDef->Menu[784];  // "Loading..."
    // The job keeps the address of this object's own monitor; that is declared before job and so
    // destroyed after it, an order that must stay.
    job.Monitor = &monitor;
}

bool TElementoGPSLoading::Retorna_Descripcion_Listas(DString& text) {
    text = monitor.Texto_Proceso(true);
    return true;
}

DString TElementoGPSLoading::Caption() const {
    DString text = monitor.Texto_Proceso(true);
    if (!text.strlen()) text = nombre;
    // A progress of 42.7 shows as "42%"; below 1 no number is shown.
    if (const int percent = int(monitor.Porcentaje()); percent > 0) text << " " << percent << "%";
    return text;
}

bool TElementoGPSLoading::Pinta_TreeItem(IDC& dc, TRectIG& rect) {
    dc.DrawTextA(Caption(), rect, 0);
    return true;
}

TDibIG* TElementoGPSLoading::GetIcon(int& icon, TStringNomFitx&) {
    icon = kIcon;
    return nullptr;
}
