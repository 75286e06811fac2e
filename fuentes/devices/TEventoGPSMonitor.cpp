/*
 * Reports one talk with a device in two places: texts and counts go to the progress monitor,
 * numbered messages to the sink. A message carries no text, so the methods that announce one store
 * it before they post. The outcome stays in succeeded and Texto_Fin after the last message.
 */
#include "devices/TEventoGPSMonitor.h"

#include "base/TMonitorProc.h"
#include "devices/DeviceOrders.h"
#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/sentences/TErrorPr.h"

bool TEventoGPSMonitor::Cancelled() const { return Cancelado || TMonitorProc::HayStop(Proc); }

void TEventoGPSMonitor::ThrowIfCancelled() const {
    if (Cancelled()) throw CancelledError();
}

// Both flags must be cleared, because Cancelled is true as long as either is set.
void TEventoGPSMonitor::TakeBackCancel() {
    Cancelado = false;
    if (Proc) Proc->Cancelado = false;
}

void TEventoGPSMonitor::Post(DeviceMessage message, int a, int b) {
    if (Sink) Sink->Post_Message(message, unsigned(a), unsigned(b));
}

void TEventoGPSMonitor::Start(int total) {
    Post(DEVICE_Started, total);
    if (Proc) Proc->Numero = total, Proc->Position = 0;  // its own Start would forget a cancel
}

void TEventoGPSMonitor::Progress2(DeviceStep step, int position) {
    Post(DEVICE_Progress, step, position);
    if (!Proc) return;
    // A negative position means one further: after 4 comes 5. The sink has been sent the negative
    // number itself.
    Proc->Position = position < 0 ? Proc->Position + 1 : position;
    Actu_Str_Paquetes();
}

void TEventoGPSMonitor::Actu_Str_Paquetes() {
    if (!Proc) return;
    const int position = Proc->Position, total = Proc->Numero;
    DString text;
    // Covers kUnknownTotal as well as 0.
    if (total < 1)
        text.Dsprintf(PtrIdiomaDef->Comunicaciones[29], position);  // "Packet %d"
    else
        text.Dsprintf(PtrIdiomaDef->Comunicaciones[6], position, total);  // "Packet %d of %d"
    Proc->Detail = text;
}

void TEventoGPSMonitor::Mensaje_Usuario(const char* text) {
    if (Proc) Proc->Detail = text;
    Post(DEVICE_Text);
}

void TEventoGPSMonitor::Mensaje_Error(const char* text) {
    if (Proc) Proc->Detail = text;
    Post(DEVICE_Error);
}

void TEventoGPSMonitor::AddNote(const char* text) {
    constexpr int kLongestNotes = 2000;
    // The length is tested before the text is added, so the last note may pass the limit. A text
    // already contained in an earlier note is dropped too.
    if (notes.strlen() > kLongestNotes || notes.strstr(text) >= 0) return;
    notes.AddCommaSical("\n");
    notes << text;
}

void TEventoGPSMonitor::PostInitOkVersion(const char* version) {
    if (Proc) Proc->Process = version, Proc->Detail = "";
    Post(DEVICE_Connected);
}

void TEventoGPSMonitor::PostSetErrMessage(const char* text) {
    succeeded = false;
    Texto_Fin = text;
    Post(DEVICE_Failed);
}

void TEventoGPSMonitor::Mensaje_Fin(bool ok, const char* text) {
    succeeded = ok;
    Texto_Fin = text;
    Post(DEVICE_Ended, ok);
}

int TEventoGPSMonitor::Syncro_Ejecuta_Lista_Tracks_Descargar(const TVectorTracksDisp& tracks) {
    // With nobody to ask, all tracks are taken.
    return FuncLista ? FuncLista(tracks) : TRACK_All;
}
