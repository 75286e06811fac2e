// The built-ins of "VarnoGPS" for messages, the map view, pictures, the web and the live position.
#include "canvas/IDC_VarnoGPS.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "files/Warning_VarnoGPS.h"
#include "maps/mapset/TCjtoCharts.h"
#include "navigation/fleet/TControlFlota.h"
#include "net/TInternetZKV.h"
#include "net/http/HttpTransfer.h"
#include "online/remote/DownloadRemoteData.h"
#include "settings/HostSettings.h"
#include "settings/TConfig.h"
#include "view/Messages.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/export/ViewImages.h"
#include "view/script/BuiltIns.h"
#include "view/tools/TRectSelector.h"

namespace {

constexpr float kSmallestShown = 100;  // metres

// ---- The view

void ZoomTo(Call call) {
    TElementoGPS& element = call.GetAsObject(0);
    Verifica(call.script.view.Zoom_To_it(&element, float(call.GetAsDouble(1)), kSmallestShown, false, false),
             "Error in ZoomTo");
}

void ZoomPercent(Call call) {
    TVisor_VarnoGPS& view = call.script.view;
    // Zero, negative numbers, NaN and infinity are dropped without an error, as is any call while
    // the 2D view is empty. The view wants a factor, so 250 percent is passed on as 2.5.
    if (const double percent = call.GetAsDouble(0);
        percent > 0 && std::isfinite(percent) && !view.Visor2DVacio())
        view.SetEscalaPorc(percent / 100);
}

void Repaint2D(Call call) {
    call.script.view.Invalidate(nullptr);
    call.script.view.InvalidateAll();
    call.script.showMap = true;
}

void StartRectSelector(Call call) {
    // Positions of the nine arguments, the corners taking 0 to 3. Those at 5 and 8 are read and
    // dropped, but they must keep their places or Factor and Unit would shift.
    enum { Corners, Projection = 4, Unused, Factor, Unit, UnusedToo };
    const TRectIGd edges = call.Edges(Corners);
    const DString projectionText = call.GetAsString(Projection);
    call.GetAsInteger(Unused);
    const double factor = call.GetAsDouble(Factor);
    const DString unit = call.GetAsString(Unit);
    call.GetAsDouble(UnusedToo);
    TProyeccion projection;
    // A projection that can't be read ends the call quietly: no error reaches the script and no
    // selector is started.
    if (DString ignored; !projection.Lee_IMP(projectionText, ignored)) return;

    TVisor_VarnoGPS& view = call.script.view;
    TRectCoord area, shown;
    area.Importa_Rect(edges, projection, call.script.datum);
    // The view moves only when it has to: if the screen's rectangle is known and Rect_Interior
    // accepts the area, the user's zoom is left alone.
    if (area.filled && !(view.Obten_Rect_Pantalla(shown) && shown.Rect_Interior(area)))
        view.ZoomRect(area, kSmallestShown, false);
    view.Tool<TRectSelector>().Init(edges, edges, projection, factor, unit);
    view.Invalidate(nullptr);
}

void EndRectSelector(Call call) {
    TRectSelector& selector = call.script.view.Tool<TRectSelector>();
    // Read before End finishes the selector. If none is shown, the script gets four zeros instead
    // of an error, in the same format: "x1=0.0000000&y1=0.0000000" and so on.
    const TRectIGd r = selector.Shown() ? selector.Rectangle() : TRectIGd(0, 0, 0, 0);
    selector.End();
    call.script.view.Invalidate(nullptr);
    call.Return(DString().Dsprintf("x1=%.7f&y1=%.7f&x2=%.7f&y2=%.7f", r.left, r.bottom, r.right, r.top));
}

// The common part of the picture exports. Paint is called with the view, element, decoded file
// name, width, height and error text, and must return false on failure; the error text then goes
// to the script.
template <class Paint>
void ExportPicture(Call call, Paint paint) {
    TElementoGPS& element = call.GetAsObject(0);
    TStringNomFitx file = call.GetAsFile(1);
    const int width = call.GetAsInteger(2), height = call.GetAsInteger(3);
    file.Descodifica_file_url();
    if (DString error; !paint(call.script.view, element, file, width, height, error)) call.Fail(error);
}

void ExportGraph(Call call) {
    bool hasCurve = false;
    // CreateGraph takes one argument more than ExportPicture supplies, so the lambda passes the
    // pack on and appends the address of hasCurve. The script thus learns whether the picture has
    // a curve, apart from whether it was made.
    ExportPicture(call, [&](auto&&... how) { return CreateGraph(how..., &hasCurve); });
    call.Return(hasCurve);
}

// ---- The web

void Command(Call call, int id) { call.Return(call.script.EjecutaComandaPpal(id, call.OptionalString(0))); }

void InternetWebTxRx(Call call) {
    const DString address = call.GetAsString(0);
    DString reply;
    // The download's result and error text are both dropped, and returning true tells Slowly that
    // all went well. After a failed download the script simply gets whatever reply holds.
    call.Slowly([&](DString& ignored) {
        TInternetZKV().DescargaHTTP_ZKV_Str(address, reply, ignored, call.script.monitor);
        return true;
    });
    call.Return(reply);
}

void DownloadData(Call call) {
    if (DString error;
        !DownloadRemoteData(&call.script.view).DownloadFilesAndRegister(call.GetAsString(0), error, nullptr))
        call.Fail(error);
}

void EvDownloadMap(Call call) {
    constexpr int kByScript = 1;
    // Serves DownloadMap and DownloadMapEx; the former passes one argument, so the second must be
    // read as optional.
    const DString description = call.GetAsString(0), second = call.OptionalString(1);
    TVisor_VarnoGPS& view = call.script.view;
    TRectCoord shown;
    view.Obten_Rect_Pantalla(shown);
    if (TStringNomFitx file; view.Datos().DescargaMapa2006(description, file, shown, kByScript, second))
        view.Abre_Archivo(file, nullptr, "/passive", OPEN_MakeVisible);
}

// ---- The live position

void MovingMapCoord(Call call) {
    // The loop looks at the position up to 11 times with 10 waits of 500 ms between, so about 5
    // seconds. After that it returns the place even though it is not filled.
    constexpr int kTries = 10, kWaitMs = 500;
    TPuntoCoord place;
    for (int tries = 0;; tries++) {
        // Asked for anew in each round, since the main thread must be standing still while the
        // fleet's last position is copied, but not during the wait.
        call.script.Hold();
        place = call.script.view.Datos().Flota().Ultimo();
        if (place.Rellenado() || tries == kTries) return call.Return(NewCoordinate(place));
        call.Slowly([&](DString&) { return call.script.monitor->Sleep(kWaitMs); });
    }
}

void ConfigComm(Call call) {
    const int index = call.GetAsInteger(0);
    DString port = call.GetAsString(1), protocol = call.GetAsString(2);
    Config->puertos.SetConfigComm(index, port, protocol, call.GetAsInteger(3));
}

constexpr int kAny = BuiltIn::kAny;
constexpr auto kMain = BuiltIn::Main;
// MovingMapCoord is not marked Main although it reads the document: it calls Hold itself, and its
// waits would otherwise stall the windows. InputUser asks nothing and returns an empty text. The
// kAny rows ignore their arguments, so they accept any number of them.
constexpr BuiltIn kRows[] = {
    {"MessageBox", 1, [](Call call) { ShowMessage(call.GetAsString(0), MB_Ok); }, kMain},
    {"InputUser", 2, [](Call call) { call.Return(DString()); }},
    {"Warning", 2, [](Call call) { Warning_VarnoGPS(0, call.GetAsString(0), 1); }, kMain},
    {"ZoomTo", 2, ZoomTo, kMain},
    {"ZoomPercent", 1, ZoomPercent, kMain},
    {"ZoomMPix", 1, WithoutEffect},
    {"Repaint2D", 0, Repaint2D, kMain},
    {"StartRectSelector", 9, StartRectSelector, kMain},
    {"EndRectSelector", 0, EndRectSelector, kMain},
    {"Export2DView", 1,
     [](Call call) { call.script.EjecutaComandaPpal(CMD_ExportViewAsImage, call.GetAsString(0)); }},
    {"ExportGraph", 4, ExportGraph, kMain},
    {"Export2DViewEx", 4, [](Call call) { ExportPicture(call, CreateView2D); }, kMain},
    {"OpenWebPage", 1, [](Call call) { Command(call, CMD_OpenWebPage); }},
    {"CloseWeb", 0, [](Call call) { call.script.view.Cierra_Frame_Web(); }, kMain},
    {"OpenShellWeb", 1, [](Call call) { Command(call, CMD_OpenWebPageInBrowser); }},
    {"OpenWebPageExternaly", 1, [](Call call) { call.GetAsString(0); }},
    {"InternetWebTxRx", 1, InternetWebTxRx},
    {"DownloadData", 1, DownloadData, kMain},
    {"DownloadMap", 1, EvDownloadMap, kMain},
    {"DownloadMapEx", 2, EvDownloadMap, kMain},
    {"GetHost", 1,
     [](Call call) { call.Return(HostOf(HostAddress(call.GetAsInteger(0) ? HOST_Web : HOST_Hal))); }, kMain},
    {"IsMovingMapOn", 0, [](Call call) { call.Return(call.script.view.Datos().Flota().EsActivo(0)); }, kMain},
    {"MovingMapCoord", 0, MovingMapCoord},
    {"ConfigComm", 4, ConfigComm, kMain},
    {"DownloadTrackGPS", 0, WithoutEffect},
    {"GetPocketPCID", kAny, [](Call call) { call.Return(DString()); }},
    {"IsPocketPCPresent", kAny, [](Call call) { call.Return(0.0); }},
    {"CopyToPocketPC", kAny, [](Call call) { call.Fail("CopyToPocketPC is not available in this program"); }},
};

}  // namespace

BuiltIns ProgramViewBuiltIns() { return kRows; }
