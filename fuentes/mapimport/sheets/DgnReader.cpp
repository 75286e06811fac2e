/*
 * Turns the records of a drawing into features of a set, one record at a time. ReadDgn reads a
 * short head, learns from it how many bytes follow, and hands the whole element to a Reader. The
 * Reader keeps what later elements depend on: the units, origin and dimensions from the design
 * header, and the complex element that is still taking members. So the order of the records
 * matters: the header comes first, and members follow their complex element. Features left without
 * vertices are dropped after the last record.
 */
#include "mapimport/sheets/DgnReader.h"

#include "files/TFicheroZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

enum ElementType {
    Line = 3,
    LineString,
    Shape = 6,
    DesignHeader = 9,
    Curve = 11,
    ComplexChain,
    ComplexShape = 14,
    Text = 17
};
constexpr int kHeadBytes = 4, kBodyPlace = 36;

// One element's bytes. What lies beyond them reads as zeros.
struct Element {
    // The head is included, so places count from the element's first byte.
    std::string bytes;

    int Byte(size_t place) const { return place < bytes.size() ? uint8_t(bytes[place]) : 0; }
    // Low byte first, though Long takes the high word first: the bytes 01 00 02 00 are the words 1
    // and 2, and so the long 65538.
    int Word(size_t place) const { return Byte(place) | Byte(place + 1) << 8; }
    // the high word first
    int Long(size_t place) const { return int(unsigned(Word(place)) << 16 | Word(place + 2)); }
    // A VAX number: sign, 8 bits of exponent, 55 of fraction.
    double Real(size_t place) const {
        constexpr int kFractionBits = 55, kBias = 129;
        // Long is signed, so each half passes through uint32_t; a negative low half would
        // otherwise fill the high half with ones.
        const uint64_t bits = uint64_t(uint32_t(Long(place))) << 32 | uint32_t(Long(place + 4)),
                       one = uint64_t{1} << kFractionBits;
        const int exponent = bits >> kFractionBits & 0xFF;
        // The leading one of the fraction isn't stored, and `one` restores it. With exponent 129
        // and fraction 0 this is 2^55 scaled by 2^-55, which is 1.0. Exponent 0 means zero,
        // whatever the fraction holds.
        return exponent ? std::ldexp(double(one | (bits & (one - 1))), exponent - kBias - kFractionBits) *
                              (bits >> 63 ? -1 : 1)
                        : 0;
    }

    int Level() const { return Byte(0) & 0x3F; }
    int Type() const { return Byte(1) & 0x7F; }
    bool IsMember() const { return Byte(0) & 0x80; }  // of a complex element
    bool IsDeleted() const { return Byte(1) & 0x80; }
    // One byte holds the style in its low three bits and the weight above them: 0x1A is weight 3,
    // style 2. On level 5 with colour 7 the name is "5-7-3-2".
    std::string LookName() const {
        constexpr int kStylePlace = 34, kColourPlace = 35;
        return DString()
            .Dsprintf("%d-%d-%d-%d", Level(), Byte(kColourPlace), Byte(kStylePlace) >> 3,
                      Byte(kStylePlace) & 7)
            .c_str();
    }
};

class Reader {
public:
    Reader(const TProyeccion& projection, int datum, TCjtoPolilineasCoords& target)
        : projection_(projection), datum_(datum), target_(target) {
        target.capas.ForEachLayer(
            [&](const TCapaPolilineas& layer) { layers_.try_emplace(layer.nombre.c_str(), layer.idcapa); });
    }

    // False: it is damaged.
    bool Take(const Element& e) {
        // Only the first header is read; later ones fall through to the default case. Any element
        // before it counts as damage.
        if (e.Type() == DesignHeader && !unitsPerMaster_) return ReadHeader(e);
        if (!unitsPerMaster_) return false;
        // Comes before the test for deletion, so that even a deleted element ends the chain if it
        // isn't a member.
        if (!e.IsMember()) chain_ = nullptr;
        if (e.IsDeleted()) return true;
        switch (e.Type()) {
            case ComplexChain:
            case ComplexShape:
                chain_ = &Begin(e, e.Type() == ComplexShape ? POLIL__POLIGONO : POLIL__LINEA);
                return true;
            case Line:
                return AddVertices(e, kBodyPlace, 2, 0);
            case LineString:
            case Shape:
            case Curve:  // whose first and last two vertices only give its directions
                return AddVertices(e, kBodyPlace + 2, e.Word(kBodyPlace), e.Type() == Curve ? 2 : 0);
            case Text:
                return AddText(e);
            default:
                return true;
        }
    }

private:
    bool ReadHeader(const Element& e) {
        constexpr int kSubunitsPlace = 1112, kUnitsPlace = 1116, kFlagsPlace = 1214, kWithHeights = 0x40,
                      kOriginPlace = 1240;
        // 1000 subunits of 10 units make 10000 units per master. A header cut short reads as zeros
        // here, gives 0 and is refused, so later divisions never meet a zero.
        unitsPerMaster_ = double(e.Long(kSubunitsPlace)) * e.Long(kUnitsPlace);
        dimensions_ = e.Byte(kFlagsPlace) & kWithHeights ? 3 : 2;
        origin_ = vector3D(e.Real(kOriginPlace), e.Real(kOriginPlace + sizeof(double)),
                           e.Real(kOriginPlace + 2 * sizeof(double)));
        return unitsPerMaster_ > 0;
    }

    TPolilineaCoords& Begin(const Element& e, ETipoPolil kind) {
        TPolilineaCoords& feature = target_.NewFeature();
        const auto named = layers_.find(e.LookName());
        feature.tipo = kind, feature.capa_id = named == layers_.end() ? e.Level() : named->second;
        return feature;
    }

    // A point that can't be converted is skipped without failing the drawing. Members of a chain
    // repeat the vertex where they join, so an equal one is dropped there; outside chains repeats
    // are kept, since a line of two equal vertices stands for a point.
    void AddVertex(TPolilineaCoords& feature, const Element& e, size_t place) const {
        const vector2D at =
            vector2D(e.Long(place) - origin_.x, e.Long(place + 4) - origin_.y) / unitsPerMaster_;
        TPuntoCoord point;
        if (!projection_.Proyeccion_a_Coords(at, point, datum_) || !point.Rellenado()) return;
        point.Convierte_Datum(datum_, -1);
        if (dimensions_ == 3) point.alt = float((e.Long(place + 8) - origin_.z) / unitsPerMaster_);
        if (dimensions_ == 3 && feature.Vertices().empty()) feature.Act_AttrLines().altura = point.alt;
        if (&feature != chain_ || feature.Vertices().empty() || feature.Vertices().back() != point)
            feature.AddVertex(point);
    }

    bool AddVertices(const Element& e, size_t place, int count, int unseen) {
        const size_t size = dimensions_ * sizeof(int32_t);
        // Checked before a feature is begun, so a damaged element adds none. A flat curve of 7
        // vertices needs 38 + 56 bytes, and only its vertices 2 to 4 are used.
        if (place + count * size > e.bytes.size()) return false;
        TPolilineaCoords& feature =
            chain_ ? *chain_ : Begin(e, e.Type() == Shape ? POLIL__POLIGONO : POLIL__LINEA);
        for (int i = unseen; i < count - unseen; i++) AddVertex(feature, e, place + i * size);
        return true;
    }

    bool AddText(const Element& e) {
        constexpr int kHeightPlace = 42, kAnglePlace = 46, kEightBitPage = 1;
        constexpr double kUnitsPerHeightStep = 0.006, kStepsPerDegree = 360000;
        const size_t origin = dimensions_ == 3 ? 62 : 50, length = origin + dimensions_ * sizeof(int32_t),
                     letters = length + 2;
        if (letters + e.Byte(length) > e.bytes.size()) return false;
        TPolilineaCoords& label = Begin(e, POLIL__PUNTO);
        AddVertex(label, e, origin);
        label.nombre = DString(e.bytes.data() + letters, e.Byte(length));
        label.nombre.SetCodepage(kEightBitPage, DString().GetCodepage());
        TAttrFont& font = label.Act_AttrFont();
        // Adding 0.5 rounds to the nearest whole master unit, and the clamp keeps the result
        // within an int16_t.
        font.tamanyo = int16_t(std::clamp<double>(
            e.Long(kHeightPlace) * kUnitsPerHeightStep / unitsPerMaster_ + 0.5, 0, INT16_MAX));
        font.angulo = int16_t(dimensions_ == 3 ? 0 : e.Long(kAnglePlace) / kStepsPerDegree);
        return true;
    }

    const TProyeccion& projection_;
    const int datum_;
    TCjtoPolilineasCoords& target_;
    std::unordered_map<std::string, int> layers_;
    // Zero until a header has been read, which is how Take knows.
    double unitsPerMaster_ = 0;
    size_t dimensions_ = 2;
    vector3D origin_;
    TPolilineaCoords* chain_ = nullptr;  // that takes the members which follow
};

}  // namespace

void ReadDgn(const TStringNomFitx& name, const TProyeccion& projection, int datum,
             TCjtoPolilineasCoords& target, TMonitorProc& monitor) {
    constexpr int kEndMark = 0xFFFF;
    TFicheroZKV file;
    if (DString error; !file.Abre(name, file.MF_Read | file.MF_Binary, &error)) FailJob(error);
    Reader reader(projection, datum, target);
    Element element;
    // The first record is demanded even at the end of the file, so an empty file is reported as
    // damaged.
    for (int number = 1; number == 1 || !file.eof(); number++, StopIfCancelled(monitor)) {
        element.bytes.assign(kHeadBytes, '\0');
        const bool whole = file.ReadUpTo(element.bytes.data(), kHeadBytes) == kHeadBytes;
        // Tested before `whole`, because the file may end right after the two bytes of the mark.
        if (number > 1 && element.Word(0) == kEndMark) break;
        // The head's second word counts the two-byte words that follow: 20 makes an element of 44
        // bytes.
        element.bytes.resize(kHeadBytes + 2 * element.Word(2));
        if (!whole ||
            !file.LeeTokenBin(element.bytes.data() + kHeadBytes, std::ssize(element.bytes) - kHeadBytes) ||
            !reader.Take(element))
            FailJob(WithNames(PtrIdiomaDef->Fendrilo[22502], name,
                              DString() << number));  // "%s is damaged at record %s"
    }
    // Gaps keep the remaining indexes steady during the loop, and are closed once it is over.
    for (int i = 0; i < target.Numero(); i++)
        if (target[i].Vertices().empty()) target.RemoveLeavingGap(i);
    target.CloseGaps();
}
