// Waypoints that come from plug-ins: of their files, and what marine charts know of a place.
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/TValCampo.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/markup/TGestorXML.h"
#include "files/markup/TItemXML.h"
#include "geo/datums/DatumShift.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "maps/mapset/TCjtoCharts.h"
#include "waypoints/TBalizas.h"

namespace {

// Plug-ins give and take coordinates as kWgs84; TBaliza keeps its own in kInternalDatum.
// Lee_PlugIn and Grava_PlugIn shift between the two, in opposite directions.
constexpr int kWgs84 = 0, kInternalDatum = -1;
// These numbers go to the plug-in as text in /readMode, so they can't be renumbered on this side
// alone.
enum ReadMode { READ_Pois = 0, READ_Depth = 1, READ_Coverage = 3 };

DString Trimmed(const char* text, int codepage) {
    DString copy = text;
    if (codepage) copy.SetCodepage(codepage, 0);
    copy.Saca_Espacios_AntesDespues();
    return copy;
}

// hostContext must be the TBalizas that is being filled. A record without a usable place is freed
// here and answered with 0; otherwise the waypoint passes to the list, and the answer is whether
// Anyade gave it an index.
int VarnoPCallbackNewWpt(TDataLoaderPlugIn* loader, TDataHeaderPlugIn*, TDataPointPlugIn* point) {
    TBalizas& list = *static_cast<TBalizas*>(loader->hostContext);
    auto waypoint = std::make_unique<TBaliza>(&list);
    return waypoint->Lee_PlugIn(*point, 0) && list.Anyade(*waypoint.release(), -1, false) >= 0;
}

// A chart's only point of interest takes the further answers about it.
int VarnoPCallbackNewDataPoint(TDataLoaderPlugIn* loader, TDataHeaderPlugIn* header,
                               TDataPointPlugIn* point) {
    TBalizas& list = *static_cast<TBalizas*>(loader->hostContext);
    // Reading into the waypoint that is already there replaces its place and name, while the XML
    // of this record goes into the same waypoint's container.
    if (list.Numero() == 1 && list[0].IsNavionicsPOI(true)) return list[0].Lee_PlugIn(*point, 0);
    return VarnoPCallbackNewWpt(loader, header, point);
}

// Here hostContext is a single TBaliza, not a list as in the other callbacks: a loader that pairs
// this function with a TBalizas would cast to the wrong type.
int VarnoPCallbackGetDepth(TDataLoaderPlugIn* loader, TDataHeaderPlugIn*, TDataPointPlugIn* point) {
    return static_cast<TBaliza*>(loader->hostContext)->Lee_PlugIn(*point, 0);
}

// The loader comes by value, so the pointer to the local options text never gets into the caller's
// copy.
bool AskChart(const TStringNomFitx& file, const TPuntoCoord& point, double radius, int mode,
              TDataLoaderPlugIn loader) {
    DString options, ignored;
    // Longitude goes first. Longitude 2.5, latitude 41.25, radius 15 and READ_Depth give
    // "/posX=2.500000 /posY=41.250000 /rad=15.000000 /readMode=1".
    options.Dsprintf("/posX=%f /posY=%f /rad=%f /readMode=%d", point.Lon(), point.Lat(), radius, mode);
    loader.options = options;
    return ListaMapasPlugIn->Lee_Datos(file, ignored, loader);
}

// Empty when the field isn't registered or the answer has no value for it, which lets the caller
// tell a missing depth from a depth of 0.
std::optional<double> ChartValue(TBaliza& answer, const char* name) {
    const DString key = DString("EXT/navionics:POI/") << name;
    TValCampo value;
    TParamsRetValCampo params{.internacional = true};
    const TEnumCampo field = BuscaCampoRegistrado(key);
    if (field < 0 || !answer.Retorna_Val_Campo_Global2(field, value, params)) return {};
    return value.texto.atof();
}

}  // namespace

bool TBaliza::Lee_PlugIn(const TDataPointPlugIn& record, int codepage) {
    double longitude = record.longitude, latitude = record.latitude;
    TPuntoCoord place;
    // A failed shift leaves the place unfilled, and the next line then refuses the record before
    // any member has changed.
    if (DatumShift(kWgs84, kInternalDatum)(longitude, latitude)) place.SetDegrees(longitude, latitude);
    if (!place.Rellenado()) return false;
    Coord = place;
    Coord.alt = float(record.altitude);
    Radio = short_float10(float(record.waypointValue));
    // The record's `description` carries the symbol, and its `comment` the description.
    // Grava_PlugIn crosses them the same way, so both must change together.
    if (record.description) SetSubString(Symbol, Trimmed(record.description, codepage));

    DString description = Trimmed(record.comment, codepage);
    // For these points the comment is XML: its details become extensions of the waypoint. The
    // description is emptied even when the XML can't be read, so raw markup never shows as text.
    if (IsNavionicsPOI()) {
        bits.solo_lectura = true;
        TItemXML details("");
        DString ignored, symbol;
        if (bool added = false; TGestorXML().Lee_Str(description, details, ignored))
            CreateContenedor()->Anyade_Extension_GPX(details, -1, -1, added, symbol);
        description = "";
    }
    SetSubString(Name, Trimmed(record.name, codepage));
    SetSubString(Description, description);
    return true;
}

// The record gets pointers into the three strings, so the caller must keep them alive and
// unchanged for as long as it uses the record.
void TBaliza::Grava_PlugIn(TDataPointPlugIn& record, DString& name, DString& description,
                           DString& symbol) const {
    // The shift is done on a copy; the waypoint itself stays in the internal datum.
    TPuntoCoord place = Coord;
    place.Convierte_Datum(kInternalDatum, kWgs84);
    record.longitude = place.Lon(), record.latitude = place.Lat(), record.altitude = Coord.alt;
    record.secondAltitude = record.time = 0;
    record.waypointValue = Radio.AsFloat();
    record.name = name = GetSubString(Name);
    record.comment = description = GetSubString(Description);
    record.description = symbol = GetSubString(Symbol);
}

bool TBalizas::Lee_Wpts_PlugIn(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    TDataLoaderPlugIn loader{.hostContext = this, .NewPoint = VarnoPCallbackNewWpt};
    DString text;
    if (!ListaMapasPlugIn->Lee_Wpts(file, text, error, loader)) return false;
    TFicheroZKVdatos lines(TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, text);
    // A plug-in may hand over points through the callback, return waypoint text to be parsed here,
    // or do both. Empty text is therefore no error.
    if (text.strlen() && !Lee_WPT(lines, error, monitor, false)) return false;
    nombre = file;
    TeGuarde();
    bits.nuevo = true;
    return true;
}

// ---- Marine charts

bool TMapa::Lee_POIs_En_Coord(const TStringNomFitx& file, const TPuntoCoord& point, TBalizas& found,
                              int readMode) {
    static TPuntoCoord lastAsked;
    // Only a READ_Pois question for the same point as the previous call, with a list that isn't
    // empty, is answered without the plug-in. The exchange stores the new point whatever the
    // outcome.
    if (std::exchange(lastAsked, point) == point && found.Numero() && readMode == READ_Pois) return true;
    if (readMode == READ_Pois) found.ClearWaypoints();
    // The search radius travels in the point's altitude, so callers must set `alt` to it.
    return AskChart(file, point, point.alt, readMode,
                    {.hostContext = &found, .NewPoint = VarnoPCallbackNewDataPoint});
}

// True means that the chart answered, not that it gave a depth: without usable values both results
// keep what the caller put in them.
bool TMapa::Lee_Profundidad_En_Coord(const TStringNomFitx& file, const TPuntoCoord& point, double& shallowest,
                                     double& deepest) {
    constexpr double kRadius = 15;
    TBaliza answer;
    if (!AskChart(file, point, kRadius, READ_Depth,
                  {.hostContext = &answer, .NewPoint = VarnoPCallbackGetDepth}))
        return false;
    const auto least = ChartValue(answer, "DRVAL1"), most = ChartValue(answer, "DRVAL2");
    if (least && most) shallowest = *least, deepest = *most;
    // A contour's single depth wins over a range. DRVAL1 5 and DRVAL2 10 give 5 and 10, but with
    // VALDCO 8 as well both become 8.
    if (const auto contour = ChartValue(answer, "VALDCO")) shallowest = deepest = *contour;
    return true;
}

bool TMapa::check_Navionics(const TPuntoCoord& point) const {
    // Without a place, or on a map that isn't marine, there is nothing to ask, and that counts as
    // passed.
    if (!point.Rellenado() || !(kind & MAPKIND_Marine)) return true;
    TBalizas found(nullptr);
    return Lee_POIs_En_Coord(imageFile, point, found, READ_Coverage);
}

// The sizes are dropped: what counts is whether the header of a plug-in's raster can be read with
// these options.
bool TMapa::PlugIn_Init_Params(const TStringNomFitx& file, const char* options) {
    int width, height, depth;
    return ListaMapasPlugIn->EsFicheroRaster(file, false) &&
           TDibIGformat::Lee_Cabecera_File(file, width, height, depth, options);
}

bool TCjtoCharts::Lee_POIs_En_Coord(const TPuntoCoord& point, TBalizas& found, int readMode) {
    // The search stops at the first chart, in display order, that answers. Kind and position are
    // tested first, so plug-ins aren't asked about charts that don't hold the point.
    return std::ranges::any_of(displayOrder_, [&](TMapa* map) {
        return map->kind & MAPKIND_Marine && map->Punto_Interior(point, 0) &&
               TMapa::Lee_POIs_En_Coord(map->imageFile, point, found, readMode);
    });
}

bool TCjtoCharts::Lee_Profundidad_En_Coord(const TPuntoCoord& point, double& shallowest, double& deepest) {
    return std::ranges::any_of(displayOrder_, [&](TMapa* map) {
        return map->kind & MAPKIND_Marine && map->Punto_Interior(point, 0) &&
               TMapa::Lee_Profundidad_En_Coord(map->imageFile, point, shallowest, deepest);
    });
}
