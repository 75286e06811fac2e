/*
 * Sets up the channels through which a plug-in hands text and progress to the host, and puts known
 * plug-in reasons into the user's language. Each callback gets its channel back and finds the
 * host's object through the pointer stored there.
 */
#include "mapindex/host/Channels.h"

#include "base/TMonitorProc.h"
#include "files/translations/TIdiomaDef.h"
#include "plugins/Reasons.h"

namespace {

int SetText(TStringPlugIn* channel, const char* text) {
    *static_cast<DString*>(channel->hostString) = text;
    return 1;
}

int ReportProgress(TMonitorProcessPlugIn2* channel, int code, intptr_t value) {
    auto* monitor = static_cast<TMonitorProc*>(channel->hostMonitor);
    // Without a monitor the answer is 0 to every code, which for PLUGIN_PROGRESS_Cancelled means
    // to go on.
    if (!monitor) return 0;
    if (code == PLUGIN_PROGRESS_Cancelled) return monitor->HayStop();
    if (code == PLUGIN_PROGRESS_Start && !monitor->HayStop()) monitor->Start(int(value));
    if (code == PLUGIN_PROGRESS_Advance) monitor->Incre(int(value));
    if (code == PLUGIN_PROGRESS_Text) monitor->Process = reinterpret_cast<const char*>(value);
    return 1;
}

}  // namespace

TStringPlugInPriv::TStringPlugInPriv() {
    FuncCallbackSetString = SetText;
    // Points into this very object, so it must stay in place while the channel is in use.
    hostString = &text;
}

TMonitorProcessPlugInPriv2::TMonitorProcessPlugInPriv2(TMonitorProc* monitor) {
    hostMonitor = monitor;
    FuncMonitor = ReportProgress;
}

const char* InOwnWords(const DString& told) {
    // "This TIFF doesn't tell where its map lies...."
    if (told == reason::kNoGeoreference) return PtrIdiomaDef->Mapas[21107];
    // "This GeoTIFF is placed by a matrix, as..."
    if (told == reason::kTurnedByMatrix) return PtrIdiomaDef->Mapas[21108];
    // "This GeoTIFF tells where one of its points..."
    if (told == reason::kTooFewPoints) return PtrIdiomaDef->Mapas[21109];
    // The text still belongs to `told`, which has to outlive the pointer.
    return told.c_str();
}
