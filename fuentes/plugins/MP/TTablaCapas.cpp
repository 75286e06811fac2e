/*
 * Loads a table of map layers from an XML file, finds a layer by object kind and type code, and
 * announces layers to a sink. Init keeps one table per file name behind a lock: the first call for
 * a name has Read walk the groups of the file and trataLayer turn their layer elements into
 * records, and later calls reuse the result. Each record points at texts kept beside it in
 * layers_, and byCode_ points into the same deque, so its entries must stay where they are.
 * Trata_Capas stands apart and announces fixed levels of detail.
 */
#include "plugins/MP/TTablaCapas.h"

#include <map>
#include <memory>
#include <mutex>

#include "files/TFicheroZKV.h"
#include "files/markup/TGestorXML.h"
#include "plugins/common/Text.h"

namespace {

// The items of a layer element count by their place; their names are free.
enum Item {
    TypeName,
    TypeCode,
    LayerId,
    RecordType,
    Visible,
    Colour,
    FillColour = Colour + 3,
    NearZoom = FillColour + 3,
    FarZoom,
    PixelWidth,
    RealWidth,
    LayerName,
    Icon,
    LineType,
    Opacity,
    UsableForRouting,
    MaxSpeed,
    // Keeps the count right, so that HasRouting stays item 22 and ParentLayerId item 23.
    NotRead,
    HasRouting,
    ParentLayerId,
    Tunnel,
    Roundabout,
    Ramp,
    Unpaved,
    DrawTexts,  // older tables end before it
    NightColour,
    NightFillColour
};

const std::map<std::string_view, int> kKindOfGroup = {
    {"POI", PLUGIN_KIND_Point},       {"[RGN10]", PLUGIN_KIND_Point},  {"Cities", PLUGIN_KIND_Point},
    {"[RGN20]", PLUGIN_KIND_Point},   {"Polyline", PLUGIN_KIND_Line},  {"[RGN40]", PLUGIN_KIND_Line},
    {"Polygon", PLUGIN_KIND_Polygon}, {"[RGN80]", PLUGIN_KIND_Polygon}};

// Doesn't check how many items there are, so trataLayer does that before it reads by place.
struct Items {
    const TItemXML& element;

    std::string_view Text(int item) const { return element[item].Value.View(); }
    int Integer(int item) const { return text::Integer(Text(item)); }
    float Decimal(int item) const { return float(text::Decimal(Text(item))); }
    bool Flag(int item) const { return Text(item) == "true"; }
    // Red goes to the lowest byte: the items 255, 128, 0 give 0x0080FF. The casts keep the low
    // eight bits of a number, so that it can't spill into its neighbours.
    int ColourAt(int red) const {
        return uint8_t(Integer(red)) | uint8_t(Integer(red + 1)) << 8 | uint8_t(Integer(red + 2)) << 16;
    }
};

void ReadRoadItems(const Items& items, TLineAttributesPlugIn& record) {
    constexpr double kKmhPerMetreSecond = 3.6;
    record.realWidth = items.Decimal(RealWidth);
    record.usableForRouting = items.Integer(UsableForRouting);
    // The table has km/h and the record whole metres per second, cut down: 100 becomes 27.
    record.maxSpeed = int(items.Integer(MaxSpeed) / kKmhPerMetreSecond);
    record.hasRouting = items.Flag(HasRouting);
    record.tunnel = items.Flag(Tunnel);
    record.roundabout = items.Flag(Roundabout);
    record.ramp = items.Flag(Ramp);
    record.unpaved = items.Flag(Unpaved);
}

}  // namespace

const TTablaCapas* TTablaCapas::Init(const std::string& file, VectorSink& sink, std::string& error) {
    static std::mutex mutex;
    static std::map<std::string, std::unique_ptr<const TTablaCapas>> tables;  // by their files
    // Held while reading and announcing, so two maps opened at once don't read the same file
    // twice.
    const std::lock_guard lock(mutex);
    std::unique_ptr<const TTablaCapas>& shared = tables[file];
    if (!shared) {
        // A half-read table dies with this pointer, while the entry in tables stays null.
        auto table = std::make_unique<TTablaCapas>();
        if (!table->Read(file, error)) return nullptr;
        shared = std::move(table);
    }
    // A table that was read earlier is announced too, as this sink may be another one.
    for (const TCapaMP& layer : shared->layers_) sink.Layer(layer.record);
    return shared.get();
}

bool TTablaCapas::Read(const std::string& path, std::string& error) {
    const TStringNomFitx name = path.c_str();
    TFicheroZKV file;
    if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary))
        return Fail(error, "File " + std::string(name.nom_fitx_ext()) + " not found!");
    TItemXML root;
    if (DString reason; !TGestorXML().Lee(file, root, reason))
        return Fail(error, WithFile(reason.c_str(), path));

    for (int g = 0; g < root.Numero(); g++) {
        const TItemXML& group = root[g];
        const auto kind = kKindOfGroup.find(group["id"]);
        if (kind == kKindOfGroup.end()) continue;
        for (int i = 0; i < group.Numero(); i++)
            if (group[i].Nombre == "layer" && !trataLayer(group[i], kind->second, error))
                return Fail(error, WithFile(error, path));
    }
    return !layers_.empty() || Fail(error, WithFile("The layer table is empty", path));
}

bool TTablaCapas::trataLayer(const TItemXML& element, int kind, std::string& error) {
    // The highest item read without a further test is Unpaved for a line and ParentLayerId for the
    // other kinds, so a line needs 28 items and the others 24.
    if (element.Numero() <= (kind == PLUGIN_KIND_Line ? Unpaved : ParentLayerId))
        return Fail(error, "Layer " + std::to_string(layers_.size() + 1) + " has too few items");
    const Items items{element};
    TCapaMP& layer = layers_.emplace_back();
    // emplace leaves an existing entry alone, so a later layer with the same kind and code is
    // announced but can't be found.
    byCode_.emplace(Key(kind, text::Hexadecimal(items.Text(TypeCode))), &layer);
    layer.name = items.Text(LayerName);
    layer.icon = items.Text(Icon);

    TLineAttributesPlugIn& record = layer.record;
    // Taken after the text is set, since an assignment can move its characters.
    record.name = layer.name.c_str();
    if (kind != PLUGIN_KIND_Polygon) record.icon = layer.icon.c_str();
    record.layerId = items.Integer(LayerId);
    record.parentLayerId = items.Integer(ParentLayerId);
    record.kind = uint8_t(items.Integer(RecordType));
    record.visible = items.Integer(Visible);
    record.colour = items.ColourAt(Colour);
    record.fillColour = items.ColourAt(FillColour);
    record.nearZoom = float(items.Integer(NearZoom));
    record.farZoom = float(items.Integer(FarZoom));
    record.pixelWidth = items.Decimal(PixelWidth);
    record.lineType = int16_t(items.Integer(LineType));
    record.fillType = 0;
    record.opacity = float(items.Integer(Opacity));
    record.drawTexts = element.Numero() <= DrawTexts || items.Flag(DrawTexts);
    // Both night colours or neither: they need 31 items. The larger size shows that the record has
    // them, as a blank record's size ends at drawTexts.
    if (element.Numero() > NightFillColour) {
        record.size = sizeof(record);
        record.nightColour = text::Hexadecimal(items.Text(NightColour));
        record.nightFillColour = text::Hexadecimal(items.Text(NightFillColour));
    }
    if (kind == PLUGIN_KIND_Line) ReadRoadItems(items, record);
    return true;
}

const TCapaMP* TTablaCapas::BuscaPtr(int kind, int typeCode) const {
    const auto found = byCode_.find(Key(kind, typeCode));
    return found == byCode_.end() ? nullptr : found->second;
}

void Trata_Capas(VectorSink& sink) {
    constexpr float kFarZooms[] = {0, 4, 26.666666f, 166.66667f};
    for (int level = 0; level < std::ssize(kFarZooms); level++) {
        const std::string number = std::to_string(level), name = "|Level " + number + "|Nivel " + number;
        TLineAttributesPlugIn record = kBlankRecord;
        record.name = name.c_str();
        record.layerId = -1;
        record.level = level + 1;
        record.farZoom = kFarZooms[level];
        sink.Layer(record);
    }
}
