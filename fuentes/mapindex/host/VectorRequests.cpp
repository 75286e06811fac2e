// Vector maps through plug-ins.
#include "base/TMonitorProc.h"
#include "geo/plane/TRectIGd.h"
#include "mapindex/host/Channels.h"
#include "mapindex/host/TFormatMapaPlugIn.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "polylines/convert/TDibujoVectorial.h"
#include "settings/TConfig.h"

namespace {

// Shared by Vector_Open and Vector_Guarda_Polilinea, so a missing function gives the same text in
// both.
constexpr const char* kCannotSave = "The plugin has no vector map saving functions.";

// Names the program's folder in the record for as long as it lives.
struct FolderInRecord {
    // folder is a member with its own initialiser, so it has been built by the time the body runs
    // and can be put in the record.
    explicit FolderInRecord(TVectorMapPlugIn& map) : map(map) { map.programFolder = folder; }
    // The map record outlives this guard, as it is used again by the next request. The name is
    // taken back here, while folder still exists, so that the record isn't left with text that is
    // gone.
    ~FolderInRecord() { map.programFolder = nullptr; }

    TVectorMapPlugIn& map;
    const DString folder = TStringNomFitx::Ret_Path_Exe();
};

// Takes nothing of a map but how far its points reach.
struct ExtentReceiver : TReadVectorMapPlugIn {
    // The plug-in calls through plain function pointers, so the lambdas can't capture anything.
    // They reach the receiver through the record they are handed, and the cast is right as long as
    // that is the record given to Vector_Read.
    explicit ExtentReceiver(TRectIGd& extent) : extent(extent) {
        hostContext = this;
        NewLine = [](TReadVectorMapPlugIn*, TLineAttributesPlugIn*) { return 0; };
        NewPoint = [](TReadVectorMapPlugIn* self, int line, TVectorPointPlugIn* point, bool) {
            return line < 0 ? -1 : static_cast<ExtentReceiver*>(self)->Include(point->x, point->y);
        };
    }

    // Widens the extent by one point. After (3, 4) and (1, 9) left is 1, right 3, bottom 4 and top
    // 9: y grows upwards.
    int Include(double x, double y) {
        // The first point replaces whatever the caller's extent held; without this the old values,
        // such as zeros, would count as part of the drawing. If no point comes, the extent stays
        // as it was.
        if (std::exchange(empty, false)) extent.left = extent.right = x, extent.top = extent.bottom = y;
        extent.left = std::min(extent.left, x), extent.right = std::max(extent.right, x);
        extent.bottom = std::min(extent.bottom, y), extent.top = std::max(extent.top, y);
        return 1;
    }

    TRectIGd& extent;
    bool empty = true;
};

// Lays out the vertices as plug-in points, one for one and in the same order, and flags where a
// new part begins. In a polygon a ring ends at the point that repeats the x and y of its first
// one. With (0,0) (4,0) (4,4) (0,0) (9,9), ringStart goes from 0 to 4 and (9,9) gets the flag. The
// very first point gets none from this loop, since ringStart is 0 there.
std::vector<TVectorPointPlugIn> PointsOf(const TPolilinea9& line) {
    const bool hasRings = (line.tipo & TPolilinea9::KindBits) == TPolilinea9::Polygon;
    std::vector<TVectorPointPlugIn> points;
    size_t ringStart = 0;
    for (const vector3D& v : line.vertices) {
        // Asked before the point is added: it begins a ring when nothing has been stored since
        // ringStart.
        const bool starts = points.size() == ringStart;
        points.push_back(
            {.x = v.x, .y = v.y, .z = v.z, .id = starts && ringStart ? PLUGIN_POINT_StartsPart : 0});
        // Without the test of starts, a ring's first point would match itself and close the ring
        // at once. Height plays no part in the comparison.
        if (hasRings && !starts && v.x == points[ringStart].x && v.y == points[ringStart].y)
            ringStart = points.size();
    }
    // These are vertex numbers, which serve for points too because each vertex gave exactly one.
    // They must lie below the number of vertices.
    for (const size_t start : line.partStarts) points[start].id = PLUGIN_POINT_StartsPart;
    return points;
}

// Hands the drawing to a map that is already open, and stops at the first thing refused. Closing
// the map is left to the caller, after a failure as well.
bool WriteDrawing(const TListaMapasPlugIn& host, TVectorMapPlugIn& map, const TDibujoVectorial& drawing,
                  DString& error, TMonitorProc* monitor) {
    // Layers go before the lines, whose records refer to them by layerId.
    for (const TCapa9& layer : drawing.layers) {
        TLineAttributesPlugIn record{.colour = int(layer.color.color),
                                     .fillColour = int(layer.color.color),
                                     .layerId = layer.idcapa,
                                     .name = layer.nombre,
                                     .pixelWidth = float(layer.grosor)};
        if (!host.Vector_Guarda_Capa(map, record, error)) return false;
    }
    // Progress is counted in polylines; layers don't move it.
    TMonitorProc::Start(monitor, int(drawing.polylines.size()));
    for (const TPolilinea9& line : drawing.polylines) {
        std::vector<TVectorPointPlugIn> points = PointsOf(line);
        // A line of one vertex is sent as a point, whatever its tipo says. Otherwise tipo goes
        // whole, with the bits outside KindBits. Widths below 1 are raised, so 0.25 is sent as 1.
        TLineAttributesPlugIn record{.colour = int(line.color.color),
                                     .fillColour = int(line.color_relleno.color),
                                     .kind = points.size() == 1 ? uint8_t(PLUGIN_KIND_Point) : line.tipo,
                                     .layerId = line.capa_id,
                                     .name = line.nombre,
                                     .pixelWidth = float(std::max(line.grosor, 1.0))};
        if (!host.Vector_Guarda_Polilinea(map, record, points, error)) return false;
        // A cancel ends the writing as a failure with the text STOP, so the caller closes the map
        // in the same way as after an error.
        if (monitor && !monitor->Incre()) return Fail(error, "STOP");
    }
    return true;
}

}  // namespace

// Gives the setting that tells a plug-in which layer table to use, ended by @@. For an osm file
// that is the table named by OSM_Config, under plugins and OSM; for mp and img it is the one of
// MP_Config, under plugins and Garmin. Other files get an empty text.
DString TListaMapasPlugIn::LayerConfiguration(const TStringNomFitx& file) {
    const bool streets = file.es_extension("osm");
    if (!streets && !file.es_extension("mp") && !file.es_extension("img")) return {};
    TStringNomFitx table = TStringNomFitx::Ret_Path_Exe();
    table << "plugins" << (streets ? "OSM" : "Garmin")
          << (streets ? Config->Config.OSM_Config : Config->Config.MP_Config).d_str();
    return DString("layers_config=") << table << "@@";
}

// Picks the plug-in by the file and leaves its index in the map, where the later requests find it.
// The entry points are checked before the plug-in is called, so a refusal here leaves nothing to
// close.
bool TListaMapasPlugIn::Vector_Open(const TStringNomFitx& file, TVectorMapPlugIn& map, DString& error) const {
    map.plugInIndex = Serving(PLUGIN_TYPE_VectorMap, file);
    const TFormatMapaPlugIn* plugIn = PlugIn(map.plugInIndex);
    if (!plugIn) return Fail(error, kNoPlugInForThis);
    const EntryPoints& entry = plugIn->entry;
    // Closing is demanded along with opening, since Vector_Close calls it without asking again.
    if (!entry.Open_Vector_Map || !entry.Close_Vector_Map)
        return Fail(error, "The plugin has no vector map open functions.");
    // Found out now, and not at the first line, when the plug-in would already have begun the new
    // file.
    if (map.create && !entry.Add_Poliline_Vector_Map) return Fail(error, kCannotSave);
    const FolderInRecord folder(map);
    return CallPlugIn(error, "Exception in VarnoPlugIn_Open_Vector_Map", [&](TStringPlugIn* err) {
        return entry.Open_Vector_Map(plugIn->InItsCodepage(file), &map, err);
    });
}

// Needs a map that Vector_Open has accepted, as the index is followed straight to the entry point.
// The plug-in drives the reading: it calls the receiver's functions for the lines and points it
// finds.
bool TListaMapasPlugIn::Vector_Read(TVectorMapPlugIn& map, TReadVectorMapPlugIn& receiver, DString& error,
                                    TMonitorProc* monitor) const {
    const auto read = PlugIn(map.plugInIndex)->entry.Read_Vector_Map3;
    if (!read) return Fail(error, "The plugin has no vector map reading functions v3.");
    const FolderInRecord folder(map);
    TMonitorProcessPlugInPriv2 progress(monitor);
    return CallPlugIn(error, "Exception in VarnoPlugIn_Read_Vector_Map3", [&](TStringPlugIn* err) {
        // A plug-in may throw its message as a plain text. Caught here, it reaches the user as the
        // reason; other exceptions go on to CallPlugIn.
        try {
            return read(&map, &receiver, err, &progress);
        } catch (const char* text) {
            err->FuncCallbackSetString(err, text);
            return false;
        }
    });
}

bool TListaMapasPlugIn::Vector_Guarda_Capa(TVectorMapPlugIn& map, TLineAttributesPlugIn& layer,
                                           DString& error) const {
    const auto add = PlugIn(map.plugInIndex)->entry.Add_Layer;
    // Layers are optional for a plug-in: without Add_Layer this succeeds and does nothing, whereas
    // a missing function for polylines is an error.
    return !add || CallPlugIn(error, "Exception in VarnoPlugIn_Add_Layer",
                              [&](TStringPlugIn* err) { return add(&map, &layer, err); });
}

bool TListaMapasPlugIn::Vector_Guarda_Polilinea(TVectorMapPlugIn& map, TLineAttributesPlugIn& element,
                                                std::span<TVectorPointPlugIn> points, DString& error) const {
    const auto add = PlugIn(map.plugInIndex)->entry.Add_Poliline_Vector_Map;
    if (!add) return Fail(error, kCannotSave);
    return CallPlugIn(error, "Exception in VarnoPlugIn_Add_Poliline_Vector_Map", [&](TStringPlugIn* err) {
        // The plug-in gets the caller's own points, not a copy, and may write to them.
        return add(&map, &element, int(points.size()), points.data(), err);
    });
}

bool TListaMapasPlugIn::Vector_Elimina_Polilinea(TVectorMapPlugIn& map, int number, DString& error) const {
    const auto remove = PlugIn(map.plugInIndex)->entry.Delete_Poliline_Vector_Map;
    if (!remove) return Fail(error, "The plugin has no vector map deleting functions.");
    return CallPlugIn(error, "Exception in VarnoPlugIn_Delete_Poliline_Vector_Map",
                      [&](TStringPlugIn* err) { return remove(&map, number, err); });
}

bool TListaMapasPlugIn::Vector_Close(TVectorMapPlugIn& map, DString& error) const {
    const TFormatMapaPlugIn* plugIn = PlugIn(map.plugInIndex);
    // Without a plug-in the answer is false and error is left as it was.
    return plugIn && CallPlugIn(error, "Exception in VarnoPlugIn_Close_Vector_Map", [&](TStringPlugIn* err) {
               return plugIn->entry.Close_Vector_Map(&map, err);
           });
}

// Finds the extent by reading the drawing from end to end, so it can take as long as an import.
bool TListaMapasPlugIn::Lee_Header_Vectorial(const TStringNomFitx& file, TRectIGd& extent, DString& error,
                                             TMonitorProc* monitor) const {
    TVectorMapPlugIn map{.reading = 1};
    if (!Vector_Open(file, map, error)) return false;
    ExtentReceiver receiver(extent);
    const DString configuration = LayerConfiguration(file);
    receiver.configuration = configuration;
    const bool read = Vector_Read(map, receiver, error, monitor);
    DString ignored;
    // The map is closed whether or not the reading went well, hence the close stands before the
    // &&. After a failed reading, what closing says is dropped, so the first reason survives.
    return Vector_Close(map, read ? error : ignored) && read;
}

bool TListaMapasPlugIn::Guarda_Vectorial_Import(const TStringNomFitx& file, const TDibujoVectorial& drawing,
                                                DString& error, TMonitorProc* monitor) const {
    // With create set, Vector_Open also insists on a function that saves polylines.
    TVectorMapPlugIn map{.writing = 1, .create = 1};
    if (!Vector_Open(file, map, error)) return false;
    const bool written = WriteDrawing(*this, map, drawing, error, monitor);
    DString ignored;
    // A cancelled or failed writing is closed too, and keeps its own reason. A failed close turns
    // a good writing into a failure, as the file may not be complete until then.
    return Vector_Close(map, written ? error : ignored) && written;
}

// ---- Maps that are read cell by cell

bool TListaMapasPlugIn::Open_F_Vector_Map(const TStringNomFitx& file, TVectorMapFastPlugIn& map,
                                          DString& error) const {
    map.plugInIndex = Serving(PLUGIN_TYPE_FastVectorMap, file);
    const TFormatMapaPlugIn* plugIn = PlugIn(map.plugInIndex);
    if (!plugIn) return Fail(error, kNoPlugInForThis);
    const EntryPoints& entry = plugIn->entry;
    // All three are checked here because the cell reader and the close below call theirs without a
    // test.
    if (!entry.Open_F_Vector_Map || !entry.ReadCell_F_Vector_Map || !entry.Close_F_Vector_Map)
        return Fail(error, "The plugin has no vector map reading functions.");
    return CallPlugIn(error, "Exception in VarnoPlugIn_Open_F_Vector_Map",
                      [&](TStringPlugIn* err) { return entry.Open_F_Vector_Map(file, &map, err); });
}

bool TListaMapasPlugIn::ReadCell_F_Vector_Map(TVectorMapFastPlugIn& map, TReadVectorMapPlugIn& receiver,
                                              DString& error) const {
    const TFormatMapaPlugIn* plugIn = PlugIn(map.plugInIndex);
    return plugIn && CallPlugIn(error, "", [&](TStringPlugIn* err) {
               return plugIn->entry.ReadCell_F_Vector_Map(&map, &receiver, err);
           });
}

// Gives no result, so it suits a clean-up: errors are dropped, and a map without a plug-in is
// passed over.
void TListaMapasPlugIn::Close_F_Vector_Map(TVectorMapFastPlugIn& map) const {
    DString ignored;
    if (const TFormatMapaPlugIn* plugIn = PlugIn(map.plugInIndex))
        CallPlugIn(ignored, "", [&](TStringPlugIn*) { return plugIn->entry.Close_F_Vector_Map(&map), true; });
}
