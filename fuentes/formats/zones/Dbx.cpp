// DBX: a text of bounds, places, lines and areas, whose vertices are steps from one to the next.
#include <algorithm>

#include "base/TMonitorProc.h"
#include "base/TRegistroUsuario.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/TrackPoints.h"
#include "formats/zones/ZoneFiles.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "polylines/set/TLabelCoord.h"

namespace {

// 180 degrees come to 2147483647.8 units, just under 2^31, but a step between two positions can be
// larger, so AddLine counts in long long.
constexpr double kUnitsPerDegree = 11930464.71;
constexpr double kImposedScale = 10;  // metres per pixel
// Written for a line whose layer has no row in kWrittenCodes. The reader keeps its low six bits,
// 66 & 63 = 2, and so puts the line on layer 3002.
constexpr int kUnknownCode = 66;

// The type codes from `first` to `last` belong to a layer.
struct TInterCapas {
    // Both ends belong to the row. A code outside the rows, such as 13 for a line, leaves the new
    // feature's layer as it was.
    int first, last, layer;
};

// Higher bits are dropped before the tables are searched: a line's 70 becomes 6, layer 3040, and
// an area's 130 becomes 2, layer 101.
constexpr int kLineCodeBits = 63, kAreaCodeBits = 127;
// clang-format off
constexpr TInterCapas kLineCodes[] = {
    {1, 2, 3002}, {3, 3, 3010}, {4, 4, 3020}, {5, 5, 3030}, {6, 6, 3040}, {7, 7, 7000}, {8, 9, 3090}, {10, 10, 3050},
    {11, 11, 3090}, {12, 12, 3070}, {20, 20, 4000}, {21, 22, 6000}, {24, 24, 8001}, {28, 30, 16000}, {31, 31, 8001},
    {32, 34, 5000}, {39, 39, 6000},
};
// Areas are numbered apart from lines: 4 is layer 6000 here but 3020 there.
constexpr TInterCapas kAreaCodes[] = {
    {1, 3, 101}, {4, 13, 6000}, {14, 14, 13000}, {20, 26, 11000}, {30, 32, 11000}, {40, 40, 12000}, {60, 73, 8001},
    {75, 75, 15000},
};
// Lines are written with the first code of their layer's row.
constexpr TInterCapas kWrittenCodes[] = {
    {1, 3, 101}, {4, 13, 6000}, {14, 14, 13000}, {20, 32, 11000}, {40, 40, 12000}, {1, 2, 3002}, {3, 3, 3010},
    {4, 4, 3020}, {5, 5, 3030}, {6, 6, 3040}, {7, 7, 7000}, {10, 10, 3050}, {12, 12, 3070}, {20, 20, 4000},
};
// clang-format on

struct LayerStyle {
    int id;
    float farLimit;  // metres per pixel; 0: none
    TColorIG colour;
};

constexpr LayerStyle kLayers[] = {
    {15000, 0, 0xE6FFFF},
    {101, 1000, 0xE6E6E6},
    {6000, 0, TColoresIG::White},
    {13000, 0, 0x808080},
    {11000, 0, 0xBDF39C},
    {12000, 0, 0xFFB56A},
    {8001, 0, TColoresIG::LtBlue},
    {3002, 0, TColoresIG::LtBlue},
    {3010, 1000, TColoresIG::LtRed},
    {3020, 500, TColoresIG::Black},
    {3030, 200, TColoresIG::Black},
    {3040, 100, 0x404040},
    {3050, 100, 0x404040},
    {3090, 100, 0x404040},
    {3070, 100, TColoresIG::Black},
    {4000, 2000, TColoresIG::Black},
    {5000, 100, TColoresIG::Brown},
    {16000, 0, TColoresIG::LtRed},
};

// Indexes kSideKeys as well as the sides of the reader and of AddBounds, so the keys below must
// keep this order.
enum Side { North, South, East, West, Sides };
// The quotes are part of the keys, since ReadSide compares the field as it stands in the line.
constexpr std::string_view kSideKeys[Sides] = {"\"Max Nord=\"", "\"Max Sued=\"", "\"Max Ost =\"",
                                               "\"Max West=\""};

enum Section { None, Bounds, Points, Places, Lines };
// Columns of a record. The same one holds the altitude of a place and the type code of a line.
// Fields, 7, is the least number that a place needs.
enum Field { Name, Latitude, Longitude, Code, Altitude = Code, Text = 6, Fields };

// Lines and areas share a section because the letter of their records tells them apart. Other
// texts, the empty one too, give None, whose records are skipped.
Section SectionOf(std::string_view line) {
    if (line == "\"[DEF]\"") return Bounds;
    if (line == "\"[Punkte]\"") return Points;
    if (line == "\"[Orte]\"") return Places;
    return line == "\"[Linien]\"" || line == "\"[Flaechen]\"" ? Lines : None;
}

DString Unquoted(DString text) {
    text.Saca_Comillas();
    return text;
}

// Read cuts the file into sections and ReadRecord passes a record on by its section. Between
// records the reader keeps the feature that was begun and the position reached.
class DbxReader {
public:
    DbxReader(TCjtoPolilineasCoords& features, ZoneHeader& header) : features_(features), header_(header) {}

    // With `onlyFirst` up to the end of the first section. Answers the last section that it read.
    Section Read(TFicheroZKV& file, bool onlyFirst, TMonitorProc* monitor) {
        constexpr int kUnknownEightBitPage = 1;
        if (!file.Lee_BOM()) file.Codepage = kUnknownEightBitPage;
        Section section = None, last = None;
        for (DString line; file.get_linea_CR(line) && !TMonitorProc::HayStop(monitor);) {
            // Headers have "[" behind their quote. An empty line takes the same path, so it ends
            // the section, and what follows is skipped until the next header.
            if (line.strlen() && std::as_const(line)[1] != '[') {
                ReadRecord(section, line);
                continue;
            }
            // `last` stays None until a known section begins, so unknown ones before it don't end
            // the reading.
            if (onlyFirst && last != None) break;
            section = SectionOf(line.View());
            // Steps at the start of a section must not lengthen the last line of the one before.
            feature_ = nullptr;
            if (section != None) last = section;
            hasBounds_ |= section == Bounds;
        }
        // Waits for the end because the sides come in separate records, in whatever order.
        if (hasBounds_) SetBounds();
        return last;
    }

private:
    void ReadRecord(Section section, const DString& line) {
        VectorS<DString> fields;
        line.Separa_En_Palabras(",", fields, -1, true);
        // The counts of fields are checked here, so that the methods called can index their
        // columns.
        if (section == Bounds && fields.Numero() == 2) ReadSide(fields);
        if (section == Places && fields.Numero() >= Fields) Lee_DBX_PunkteOrte(fields);
        if (section == Lines && fields.Numero() > Longitude) Lee_DBX_Linien(fields);
    }

    void ReadSide(const VectorS<DString>& fields) {
        const auto key = std::ranges::find(kSideKeys, fields[0].View());
        if (key != std::end(kSideKeys)) sides_[key - kSideKeys] = fields[1].atof();
    }

    void SetBounds() {
        TRectCoord& bounds = header_.bounds;
        bounds.Importa_LatLon84(sides_[West], sides_[South], sides_[East], sides_[North]);
        bounds.Normalizate();
        header_.outline = {bounds.ExtremoNW(), bounds.ExtremoNE(), bounds.ExtremoSE(), bounds.ExtremoSW()};
        header_.metresPerPixel = kImposedScale;
        header_.projection = PROY_Mercator;
    }

    // The file puts latitude first, the point takes longitude as its x. Steps are in the same
    // units, so they pass through here too.
    static TPuntoGrados Lee_Punto_DBX(const VectorS<DString>& fields) {
        return {fields[Longitude].atof() / kUnitsPerDegree, fields[Latitude].atof() / kUnitsPerDegree};
    }

    void Lee_DBX_PunkteOrte(const VectorS<DString>& fields) {
        const TPuntoGrados degrees = Lee_Punto_DBX(fields);
        TLabelCoord label;
        label.alt = float(fields[Altitude].atof());
        label.texto = Unquoted(fields[Text]);
        if (ImportPosition(shift_, degrees.x, degrees.y, label) && label.Rellenado())
            features_.Anyade_Label(label);
    }

    // "L" and "F" begin a line or an area at an absolute position, and "D" moves on from the last
    // one. Records with other letters change nothing.
    void Lee_DBX_Linien(const VectorS<DString>& fields) {
        // The field still has its quotes, so in "L00001" the letter is at index 1.
        const char letter = fields[Name][1];
        const TPuntoGrados degrees = Lee_Punto_DBX(fields);
        if (letter == 'D') {
            // Moves even when there is no feature or the vertex gets dropped, since the next step
            // counts from here.
            position_.x += degrees.x, position_.y += degrees.y;
        } else if (letter == 'L' || letter == 'F') {
            position_ = degrees;
            // Without a type code no feature begins, and the steps that follow are added to none.
            feature_ = fields.Numero() > Code ? &Start(fields, letter == 'F') : nullptr;
        } else {
            return;
        }
        TPuntoCoord vertex;
        if (feature_ && ImportPosition(shift_, position_.x, position_.y, vertex) && vertex.Rellenado())
            feature_->AddVertex(vertex);
    }

    TPolilineaCoords& Start(const VectorS<DString>& fields, bool area) {
        using Codes = std::span<const TInterCapas>;
        TPolilineaCoords& feature = features_.NewFeature();
        feature.tipo = area ? POLIL__POLIGONO : POLIL__LINEA;
        if (fields.Numero() > Text) feature.nombre = Unquoted(fields[Text]);
        const int code = fields[Code].atoi() & (area ? kAreaCodeBits : kLineCodeBits);
        for (const TInterCapas& row : area ? Codes(kAreaCodes) : Codes(kLineCodes))
            if (code >= row.first && code <= row.last) feature.capa_id = row.layer;
        return feature;
    }

    TCjtoPolilineasCoords& features_;
    ZoneHeader& header_;
    const DatumShift shift_{kWgs84, kInternalDatum};
    double sides_[Sides] = {};
    bool hasBounds_ = false;
    TPolilineaCoords* feature_ = nullptr;
    TPuntoGrados position_;
};

void AddBounds(RecordText& text, const TRectCoord& bounds) {
    double sides[Sides];
    bounds.Exporta_LatLon84(sides[West], sides[South], sides[East], sides[North]);
    text << "\"[DEF]\"" << kLineEnd;
    for (int side = 0; side < Sides; side++)
        (text << kSideKeys[side] << ',').Fixed(sides[side], 6) << kLineEnd;
}

// Steps are taken between whole units, so that their errors don't add up.
void AddLine(RecordText& text, const TPolilineaCoords& line, int number, const ExportedPositions& positions) {
    const auto row = std::ranges::find(kWrittenCodes, line.capa_id, &TInterCapas::layer);
    // Zero makes the first record absolute: latitude 41.5 gives 495114285. Later records hold
    // differences.
    long long lastNorth = 0, lastEast = 0;
    for (int count = 0; const TPuntoCoord& vertex : line.Vertices()) {
        double longitude = 0, latitude = 0;
        // A vertex that is passed over leaves the count and the last position alone, so the next
        // step spans the gap.
        if (!positions.Get(vertex, longitude, latitude)) continue;
        const long long north = TruncInt(latitude * kUnitsPerDegree),
                        east = TruncInt(longitude * kUnitsPerDegree);
        // The first record carries the number of the line, the others count its vertices from 2
        // on.
        const bool first = count++ == 0;
        (text << (first ? "\"L" : "\"D")).Padded(first ? number : count, 5) << "\",";
        text << north - lastNorth << ',' << east - lastEast;
        lastNorth = north, lastEast = east;
        // The fixed values between code and name keep the name in column 6, where Start looks for
        // it.
        if (first)
            (text << ',' << (row == std::end(kWrittenCodes) ? kUnknownCode : row->first) << ",2,\"000274\",")
                .OneLine(line.nombre.View());
        text << kLineEnd;
    }
}

}  // namespace

bool Lee_DBX(TCjtoPolilineasCoords& features, ZoneHeader& header, const TStringNomFitx& name, DString& error,
             bool headerOnly, TMonitorProc* monitor) {
    TFicheroZKV file;
    if (!file.Abre(name, kReadText, &error, monitor)) return false;
    const Section last = DbxReader(features, header).Read(file, headerOnly, monitor);
    // Read simply stops on a cancel, so this comes before its answer is used.
    if (TMonitorProc::HayStop(monitor)) return FailAsCancelled(error);
    if (headerOnly) return last == Bounds;
    for (const LayerStyle& layer : kLayers)
        features.capas.Anyade(layer.id, true, layer.farLimit, &layer.colour, &layer.colour, 1);
    ArrangeInDegrees(features, monitor);
    return true;
}

bool Grava_DBX(TCjtoPolilineasCoords& features, const TRectCoord& bounds, const TStringNomFitx& zoneFile,
               DString& error, TMonitorProc* monitor) {
    if (!EsModoProto()) {
        error = "VarnoGPS cannot save maps in DBX format";
        return false;
    }
    return SaveFile(DString(zoneFile) << "2", kWriteText, error, [&](TFicheroZKV& file) {
        const ExportedPositions positions;
        StepCounter progress(monitor, features.Numero());
        RecordText text;
        AddBounds(text, bounds);
        // The empty line ends the bounds, which is where a reading of the header alone stops.
        text << kLineEnd << "\"[Linien]\"" << kLineEnd;
        for (int i = 0, number = 0; i < features.Numero(); i++) {
            // Areas and features without vertices are left out and use up no number.
            if (features[i].tipo == POLIL__LINEA && !features[i].Vertices().empty())
                AddLine(text, features[i], ++number, positions);
            if (!text.WriteWhenFull(file)) return false;
            if (!progress.Step()) return FailAsCancelled(error);
        }
        return text.WriteTo(file);
    });
}
