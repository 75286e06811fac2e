// Reads the program's own map files: the sectioned text, and the old one of fixed lines.
#include <numbers>

#include "base/ErrorTexts.h"
#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "elements/fields/TCamposXML.h"
#include "files/Warning_VarnoGPS.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/markup/TGestorXML.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "maps/element/TVecSubMapas.h"
#include "maps/mapfiles/ImageMapFile.h"
#include "maps/mapfiles/MapText.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "polylines/layers/TCapasPolilineasMain.h"
#include "vectormaps/TMapaVectorialBase.h"

namespace {

constexpr double kRadiansPerDegree = std::numbers::pi / 180;
// Limits on what a file can demand: the length of a line, the number of points, and the latest
// version of the old form that can be read.
constexpr int kLongestLine = 20000, kMostPoints = 1000, kNewestOldVersion = 2;
constexpr int kWarningNoImageOld = 11001, kWarningNoContent = 11002;
constexpr char kNoImage[] = "Map does not specify a image file name.";

// The keys that only set a member.
struct PlainKey {
    // The setters capture nothing, so they are plain function pointers and the tables can be
    // constexpr.
    const char* key;
    void (*set)(TMapa& map, const DString& value);
};

// clang-format off
constexpr PlainKey kHeaderKeys[] = {
    {"MaxZoomLevel", [](TMapa& map, const DString& v) { map.coarsestScale = float(v.atof()); }},
    {"MinZoomLevel", [](TMapa& map, const DString& v) { map.finestScale = float(v.atof()); }},
    {"Type", [](TMapa& map, const DString& v) { map.kind = v.atoi(); }},
    {"Name", [](TMapa& map, const DString& v) { map.displayName = v; }},
    {"Description", [](TMapa& map, const DString& v) { map.description = v; }},
};

constexpr PlainKey kMapKeys[] = {
    {"Bitmap", [](TMapa& map, const DString& v) { map.imageFile = v; }},
    {"BitmapWidth", [](TMapa& map, const DString& v) { map.imageWidth = v.atoi(); }},
    {"BitmapHeight", [](TMapa& map, const DString& v) { map.imageHeight = v.atoi(); }},
    {"BitsPerPixel", [](TMapa& map, const DString& v) { map.bitsPerPixel = v.atoi(); }},
    {"MemoryUse", [](TMapa& map, const DString& v) { map.memoryUse = v.atoi64(); }},
    {"Remote", [](TMapa& map, const DString& v) { map.remote = v.atoi() != 0; }},
    {"VectorMap", [](TMapa& map, const DString& v) { map.vectorFile = v; }},
    {"ScaleMpix", [](TMapa& map, const DString& v) { map.SetNewMapaVectorial(), map.vectorMap->Set_Escala_Mpix(v.atof()); }},
    {"PoiImages", [](TMapa& map, const DString& v) { map.SetNewMapaVectorial(), map.vectorMap->SetPathIcons(v); }},
    {"TransparentColor", [](TMapa& map, const DString& v) { map.transparentColour = int(v.atoi64()); }},
    {"TolTransparentColor", [](TMapa& map, const DString& v) { map.colourTolerance = uint8_t(std::clamp(v.atoi(), 0, 255)); }},
    {"ReloadTime", [](TMapa& map, const DString& v) { map.reloadPeriod = v.atoi(); }},
    {"Orientation", [](TMapa& map, const DString& v) { map.orientation = float(v.atof() * kRadiansPerDegree); }},
    {"OrientationRange", [](TMapa& map, const DString& v) { map.orientationHalfRange = float(v.atof() / 2 * kRadiansPerDegree); }},
};
// clang-format on

class ImpReader {
public:
    ImpReader(TMapa& map, const TStringNomFitx& name, TFicheroZKV& file, DString& error, bool headerOnly,
              const char* options)
        : map_(map), name_(name), file_(file), error_(error), headerOnly_(headerOnly), options_(options) {}

    // Goes through the file once, line by line. Tags choose the section, and keys are understood
    // by the section they stand in. What needs the whole file waits for Finish.
    bool Read() {
        map_.nombre = name_;
        map_.zonePixels.Vacia();
        // No datum yet. Only a "Datum" line or an included file sets it in the loop.
        map_.datum = -1;
        map_.projectedPoints = false;
        for (DString line; !file_.eof();) {
            file_.get_linea(line, kLongestLine);
            if (!(line.View().starts_with('<') ? ReadTag(line) : ReadKey(line))) return false;
        }
        return Finish();
    }

    // Separate from the result of Read, which can be true while this is false: the file was sound,
    // but neither it nor anything beside it told the projection or the datum.
    bool projectionKnown = true;

private:
    enum class Section { None, Header, Map, Calibration, ZoneInPixels, ZoneInDegrees };

    bool ReadTag(const DString& tag) {
        static constexpr std::pair<const char*, Section> kSections[] = {
            {"<Header>", Section::Header},
            {"<Map>", Section::Map},
            {"<Calibration>", Section::Calibration},
            {"<MainPolygonBitmap>", Section::ZoneInPixels},
            {"<MainPolygonCoords>", Section::ZoneInDegrees}};
        // These blocks are consumed from the file right here, so they leave `section_` as it was.
        if (tag == "<Layers>") return ReadLayerStyles();
        if (tag == "<ContextMenu>") return ReadContextMenu();
        if (tag == "<BitmapData>" || tag == "<HiperMapLayers>" || tag == "<Properties>")
            return ReadElement(tag);
        const auto found =
            std::ranges::find_if(kSections, [&](const auto& section) { return tag == section.first; });
        // A tag that isn't in the table, closing ones included, ends the section. After it only
        // "File" keys count.
        section_ = found == std::end(kSections) ? Section::None : found->second;
        return true;
    }

    bool ReadLayerStyles() {
        // The styles belong to the vector map, so one must be there before they are read.
        map_.SetNewMapaVectorial();
        map_.layersInFile = true;
        map_.vectorMap->GetCapas()->Lee_IMP(file_, nullptr);
        return true;
    }

    bool ReadContextMenu() {
        map_.contextMenu = std::make_unique<TVectorComandas>();
        return map_.contextMenu->Lee_Vector_XML(file_, error_);
    }

    bool ReadElement(const DString& tag) {
        auto element = std::make_unique<TItemXML>();
        DString reason;
        // The parser needs the opening tag, which the main loop has already taken.
        file_.Unget(tag);
        const bool read = TGestorXML().LeeItem(file_, *element, reason);
        if (tag == "<Properties>") {  // the map does without them
            if (DString ignored; !read) file_.get_linea(ignored);
            if (!map_.properties) map_.properties = std::make_unique<TCamposXML>();
            // `propertiesXml` is kept only when the fields could be read from it; a failure here
            // doesn't stop the map.
            if (read && map_.properties->Lee_Props_XML(*element, reason))
                map_.propertiesXml = std::move(element);
            return true;
        }
        if (!read) return Fail(error_, reason << " " << name_);
        // Layers are opened during this call, with the same options as the map itself.
        if (tag == "<HiperMapLayers>")
            return map_.Lee_HiperMapLayers(*element, headerOnly_, options_, error_);
        if (element->Numero() != 1) return Fail(error_, "Error, <BitmapData> elements is not 1");
        map_.imageXml = std::make_unique<TItemXML>(std::move((*element)[0]));
        // The description now lives in `imageXml`, so a text left from a binary record must not
        // linger beside it.
        map_.imageXmlText = "";
        return true;
    }

    bool ReadKey(const DString& line) {
        const int equals = line.strchr('=');
        // Lines without "=" or with nothing before it are skipped, not refused.
        if (equals <= 0) return true;
        DString key = line.SubString(0, equals);
        // Only the key is trimmed; the value keeps its spaces.
        key.Saca_Espacios_AntesDespues();
        const DString value = line.SubString(equals + 1);
        switch (section_) {
            case Section::None:
                return key != "File" || Include(value);
            case Section::Header:
                // The key is offered to the table and then to ReadHeaderKey, which alone can fail.
                // Keys that neither knows are ignored.
                return SetPlain(kHeaderKeys, key, value), ReadHeaderKey(key, value);
            case Section::Map:
                return SetPlain(kMapKeys, key, value), true;
            case Section::Calibration:
                return ReadCalibrationKey(key, value);
            default:
                // Both zone sections end up here. Their vertices have keys with M, and other keys
                // are passed over.
                if (key.View().starts_with('M')) ReadZoneVertex(value);
                return true;
        }
    }

    void SetPlain(std::span<const PlainKey> keys, const DString& key, const DString& value) {
        for (const PlainKey& known : keys)
            if (key == known.key) known.set(map_, value);
    }

    // The other file is read into this map, which then goes on under its own name.
    bool Include(const DString& named) {
        DString reason;
        // Only the header of the other file is asked for. LeeEx works on this same map, so members
        // it sets stay unless later lines replace them.
        const bool read = map_.LeeEx(map_.Pon_Path_Archivo_Mapa(named), reason, nullptr, true, options_);
        // Must happen before the name is put back, while relative names still count from the
        // folder of the included file.
        map_.MakeNamesAbsolute();
        map_.nombre = name_;
        // A zone without a vertex inside the image isn't taken over from the other file.
        if (!map_.explicitZone) map_.zonePixels.Vacia(), map_.zoneCoords->Vacia();
        return read || Fail(error_, DString("Error reading submap: ") << reason);
    }

    bool ReadHeaderKey(const DString& key, const DString& value) {
        if (key == "Projection") {
            const int comma = value.strchr(',');
            // If the whole value can't be read, the part after the first comma is tried in the
            // other form. A failure sticks: a later good line doesn't make the projection known
            // again.
            projectionKnown &= map_.projection.Lee_IMP(value, error_) ||
                               (comma > 0 && map_.projection.Lee_ECW(value.SubString(comma + 1), error_));
        } else if (key == "ProjectionToView") {
            map_.viewProjection = std::make_unique<TProyeccion>();
            // Unlike a bad "Projection", this ends the reading at once, and no half-read
            // projection is left behind.
            if (!map_.viewProjection->Lee_IMP(value, error_)) return map_.viewProjection = nullptr, false;
        } else if (key == "Datum") {
            map_.datum = Datums->Obten_Datum_Str(value);
            DString name = value;
            name.Sustituye(TListaDatums::kByRegion, "");
            // "Unknown datum: "
            unknownDatum_ = map_.datum < 0 ? DString(PtrIdiomaDef->DudazUZI[56]) << name : DString();
        } else if (key == "Coordinates") {
            // Points are read with the system in force at that moment, so this line has to come
            // before them. Without it they are taken as UTM.
            system_ = value.atoi();
            map_.projectedPoints = system_ == POINTS_Projected;
        } else if (key == "ReqVersion" && Version_Programa_100() < TruncInt((value.atof() + 0.0001) * 100)) {
            // "This needs a newer version of the program"
            return Fail(error_, DString("m2 ") << PtrIdiomaDef->DudazUZI[49]);
        }
        return true;
    }

    bool ReadCalibrationKey(const DString& key, const DString& value) {
        if (key.View().starts_with('P')) {
            // The number in the key is ignored: points are stored in the order of their lines. One
            // past the limit fails the file just as an unreadable one does.
            return (pointCount_ < kMostPoints && map_.points.At(pointCount_++).Lee_IMP2(value, system_)) ||
                   Fail(error_, "Error reading calibration point IMP2");
        }
        if (const std::vector<DString> fields = CommaFields(value); key == "Offset" && fields.size() >= 2)
            map_.offset = {fields[0].atof(), fields[1].atof()};
        // Uses the width and height of the image, so "<Map>" must come before "<Calibration>".
        if (key == "Matrix") ReadMatrix(value);
        return true;
    }

    void ReadMatrix(const DString& value) {
        const TPalabrasStr words(value, " \t");
        double n[6];
        for (int i = 0; i < 6; i++) n[i] = Datof(words[i]);
        // Turns a matrix that counts rows upwards into one that counts them downwards. With a
        // height of 100, n[3] = 2 and n[5] = 1000 become -2 and 1200. n[5] goes first as it needs
        // the old sign.
        if (n[3] > 0) n[5] += map_.imageHeight * n[3], n[3] = -n[3];  // its origin is the bottom left corner
        map_.Crea_Puntos_De_Matrix(n[0], n[1], n[2], n[3], n[4], n[5], map_.imageWidth, map_.imageHeight);
    }

    void ReadZoneVertex(const DString& value) {
        const std::vector<DString> fields = CommaFields(value);
        if (fields.size() < 2) return;
        const vector2D vertex(fields[0].atof(), fields[1].atof());
        if (section_ == Section::ZoneInPixels) {
            // The first vertex of this file removes the zone that an included file may have
            // brought; the next ones are added to it.
            if (!std::exchange(ownPixelZone_, true)) map_.zonePixels.Vacia();
            map_.zonePixels.Anyade(vertex);
            // One vertex inside the image is enough to make the zone count as drawn on purpose.
            map_.explicitZone |= IsInsideImage(map_, vertex.x, vertex.y);
        } else {
            TPuntoCoord& point = zoneInDegrees_.emplace_back(TPuntoGrados(vertex.x, vertex.y));
            // Uses the datum known by now, so the "Datum" line must come before the zone.
            point.Convierte_Datum(map_.datum, -1);
        }
    }

    // Runs after the last line: checks that the map shows something, settles an unknown projection
    // or datum, calibrates, and only then places the zone given in degrees.
    bool Finish() {
        const bool withImage = map_.imageFile.strlen() || map_.imageXml;
        if (!withImage && !map_.vectorFile.strlen() && !map_.subMaps) {
            Warning_VarnoGPS(kWarningNoContent, "Chart Error. Empty name or empty vector name with no submap",
                             1);
            return Fail(error_, kNoImage);
        }
        if (withImage && !map_.vectorFile.strlen()) map_.vectorMap = nullptr;  // only told how one would look
        if (!projectionKnown || unknownDatum_.strlen()) {
            DString unknown;
            // A projection file beside the map can fill the gap, and a map with layers can go on
            // without one. The first is tried in any case, because it may set the map's
            // projection.
            const bool toldBeside = map_.Lee_Mapa_Prj(name_, unknown) || map_.subMaps;
            // When the projection itself was read, the datum is what is missing, so the reason
            // names it and adds the file for the program to pick up.
            if (projectionKnown) unknown = unknownDatum_ << kForTheProgram << name_;
            error_ = toldBeside ? DString() : DString(unknown << "\r\n" << error_);
            projectionKnown = toldBeside;
        }
        // Skipped while the projection is unknown; the result can still be true, and the caller
        // has to look at `projectionKnown`.
        if (projectionKnown && !map_.Calcula_Coordenadas_Calibracion(error_)) {
            if (withImage || !map_.vectorFile.strlen()) return false;
            // Vectors need no calibration, and plug-ins give them none that could be used.
            error_ = kNoImage;
            // Success, although `error_` holds a text.
            return true;
        }
        if (!zoneInDegrees_.empty()) {
            map_.zoneCoords->SetVertices(zoneInDegrees_);
            map_.zoneCoords->VerticesChanged();
            // Bringing the zone to pixels needs the matrix, which rests on the calibration above.
            // Without a matrix the zone stays in coordinates only.
            if (map_.Crea_Matriz()) map_.ZonaUtil_a_BMP();
        }
        return true;
    }

    TMapa& map_;
    // A copy, since `map_.nombre` changes while an included file is read and is restored from
    // here.
    const TStringNomFitx name_;
    TFicheroZKV& file_;
    DString& error_;
    const bool headerOnly_;
    const char* const options_;
    Section section_ = Section::None;
    // `pointCount_` is the index of the next point, counted over all "<Calibration>" sections of
    // the file.
    int system_ = POINTS_Utm, pointCount_ = 0;
    bool ownPixelZone_ = false;
    DString unknownDatum_;  // what is told of it
    std::vector<TPuntoCoord> zoneInDegrees_;
};

// Each generation of the old file has more lines than the one before.
bool ReadOldFile(TMapa& map, TFicheroZKV& file, const DString& imageName, DString& error) {
    // The old form has no title: its first line, which the caller has already read, is the name of
    // the image.
    if (!imageName.strlen()) {
        Warning_VarnoGPS(kWarningNoImageOld, "Chart Error. Empty name", 1);
        error = kNoImage;
        return false;
    }
    // Each call takes one line, so the order of the calls below is the format of the file. A call
    // moved, added or left out shifts all that follows.
    const auto next = [&] {
        DString line;
        file.get_linea(line);
        return line;
    };
    map.imageFile = imageName;
    map.imageFile = map.Pon_Path_Archivo_Mapa(map.imageFile);
    map.projectedPoints = false;
    for (int i = 0; i < 2; i++) map.points.At(i).Lee_IMP(file, false);
    next();
    map.imageWidth = next().atoi();
    map.imageHeight = next().atoi();
    const TZona zone(next().c_str());
    // Declarators are evaluated from left to right, so these are three consecutive lines.
    const DString datum = next(), projection = next(), secondZone = next();
    if (!datum.strlen() || !Datums->Existe(datum.atoi())) {
        error = DString(PtrIdiomaDef->DudazUZI[56]) << datum;  // "Unknown datum: "
        return false;
    }
    map.datum = datum.atoi();
    // No projection means UTM, and a UTM projection without a zone number takes the zone of the
    // first point.
    if (!projection.strlen())
        map.projection.Set_Proyeccion(PROY_UTM);
    else if (!map.projection.Lee_IMP(projection, error))
        return false;
    if (map.projection.Get_Proyeccion() == PROY_UTM && map.projection.Get_Zona_UTM().numero < 1)
        map.projection.Set_Zona_UTM(zone);
    // The two points were read without zones, as these stand further down in the file. The second
    // one shares the first's zone unless it has its own.
    map.points[0].coord.Set_Zona_UTM(zone);
    map.points[1].coord.Set_Zona_UTM(secondZone.strlen() ? TZona(secondZone.c_str()) : zone);

    const int version = next().atoi();
    if (version > kNewestOldVersion) {
        error = DString("m1 ") << PtrIdiomaDef->DudazUZI[49];  // "This needs a newer version of the program"
        return false;
    }
    // Version 0 has only the two points above. Later ones bring a full list, which starts again at
    // point 0 and so overwrites those two. A file that ends early just gives fewer points.
    const int count = version > 0 ? std::min(next().atoi(), kMostPoints) : 0;
    for (int i = 0; i < count && !file.eof(); i++) map.points.At(i).Lee_IMP(file, true);
    if (version > 1) map.bitsPerPixel = next().atoi();
    return map.Calcula_Proyecciones_Calibracion(error);
}

}  // namespace

bool TMapa::Lee_Chart_IMP(const TStringNomFitx& name, DString& error, bool headerOnly, const char* options) {
    TFicheroZKV file;
    // Set before the file is opened, so it holds for both forms and also after a failure.
    fitMode = MT_Turning;
    if (!file.Abre(name, kReadText, &error)) {
        imageFile = "";
        return false;
    }
    nombre = name;
    // A byte order mark would otherwise be part of the first line, which would then not match the
    // title, and the file would be taken for an old one.
    file.Lee_BOM();
    DString first;
    file.get_linea(first, kLongestLine);
    if (first != kMapFileTitle) return ReadOldFile(*this, file, first, error);
    bool projectionKnown = true;
    // Here an unknown projection counts as failure, with the reason in `error`. Callers that want
    // to tell the two apart use Lee_Chart_IMP2.
    return Lee_Chart_IMP2(name, file, error, projectionKnown, headerOnly, options) && projectionKnown;
}

bool TMapa::Lee_Chart_IMP2(const TStringNomFitx& name, TFicheroZKV& file, DString& error,
                           bool& projectionKnown, bool headerOnly, const char* options) {
    ImpReader reader(*this, name, file, error, headerOnly, options);
    const bool read = reader.Read();
    // Passed on even when the reading failed, so the caller's variable is set in either case.
    projectionKnown = reader.projectionKnown;
    return read;
}

bool TMapa::Lee_Chart_IMP2_str(const TStringNomFitx& name, const DString& text, DString& error,
                               bool& projectionKnown) {
    // Reads from memory, yet `name` still matters: it becomes the map's name, and a projection
    // file is looked for with it.
    TFicheroZKVdatos file(kReadText, text);
    return Lee_Chart_IMP2(name, file, error, projectionKnown, false, nullptr);
}
