/*
 * Writes features to files and reads them back in several versions of one record. A record holds
 * the attributes, in an old form before version 23 and in one with flags from then on, next a
 * common tail and last the vertices. Each writer has a reader that must take the same fields in
 * the same order and widths. Readers go through RecordReader, which yields zeros after a failure,
 * so they read on and the outcome is checked at the end. The stream methods put a version before
 * the record and the look of the layer behind it.
 */
#include "drawing/symbols/TCacheBMP.h"
#include "elements/filetypes/TFicheroStreamElementoGPS.h"
#include "files/io/ByteReader.h"
#include "files/translations/TIdiomaDef.h"
#include "polylines/feature/RecordReader.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "polylines/layers/TCapaPolilineas.h"

namespace {

// The record's versions, by what each one brought.
enum Version {
    WithLayer = 11,
    WithOpacity = 15,
    WithAltitudes = 16,
    WithPenStyle = 18,
    WithReservedNumber = 20,  // only this one
    WithVertexValues = 21,
    WithIcon = 22,
    WithFlags = 23,
    WithRings = 26,
    WithRouting = 28,
    WithTmc = 31,
};
// Bits of the byte that opens the form with flags. The blocks follow in this order, and one whose
// bit is unset takes no room.
enum Blocks { HasStyle = 1, HasFont = 2, HasRings = 4, HasRouting = 8 };

// This version is older than the blocks for rings and routing, so streams carry neither; a feature
// with rings is written through ClosedRings.
constexpr int kStreamVersion = WithFlags;
constexpr int kGpxStream = 3;
// Five numbers of 4 bytes, four of 2, one of 8 and one cut to 2: 20 + 8 + 8 + 2 = 38.
constexpr size_t kRoutingBlockSize = 38;
// These serve to tell whether the file is long enough, so they must match what a vertex takes in
// each form.
constexpr int kUtmVertexSize = 22, kDegreesVertexSize = 24;
constexpr int kMostVertices = 15'000'000;  // that one block holds

// This goes by the file's own Version, not by the version passed to the record methods, so it must
// be set beforehand, as both stream methods do.
bool HasVertexValues(const TPolilineaCoords& feature, const TFicheroZKV& file) {
    return feature.tipo_dato_aux == TPolilineaCoords::kKilometreValues && file.Version >= WithVertexValues;
}

void WriteVertices(const TPolilineaCoords& feature, std::span<const TPuntoCoord> vertices, TFicheroZKV& file,
                   EProyeccion form) {
    // Lee_Fitx reads this back: kind, count, then each vertex with its value of 8 bytes if there
    // is one.
    file << int(feature.tipo) << int(vertices.size());
    for (const TPuntoCoord& p : vertices) {
        p.Graba(file, form);
        if (HasVertexValues(feature, file)) file << static_cast<long long>(p.Aux());
    }
}

// ---- The old form

void ReadOldForm(TPolilineaCoords& feature, RecordReader& in, int version) {
    // The types given to Read are those in the file, not those of the fields: the fill style takes
    // an int here and one byte in the form with flags. Each early return stands where the record
    // of an older version stops.
    TAttrLines& style = feature.Act_AttrLines();
    style.color = in.Read<unsigned>();
    style.color_relleno = in.Read<unsigned>();
    style.estilo_relleno = uint8_t(in.Read<int>());
    if (version < WithLayer) return;
    style.ancho_pix = in.Read<int>();
    feature.capa_id = in.Read<int>();
    style.max_mpix = float(in.Read<double>());
    feature.nombre = in.Text();
    if (version < WithOpacity) return;
    style.alfa = OpacityFromShare(in.Read<double>());
    feature.sentido = in.Read<int8_t>();
    if (version < WithAltitudes) return;
    style.altura = float(in.Read<double>());
    style.altura_techo = in.Read<float>();
    if (version >= WithPenStyle) style.estilo_linea = in.Read<short>();
}

void WriteOldForm(const TPolilineaCoords& feature, TFicheroZKV& file, int version) {
    // The old form can't say that a feature has no style of its own, so the default values are
    // written instead.
    const TAttrLines style = feature.attr_lines ? *feature.attr_lines : TAttrLines();
    file << style.color.color << style.color_relleno.color << style.FillStyle();
    if (version >= WithLayer)
        file << style.ancho_pix << feature.capa_id << double(style.max_mpix) << feature.nombre;
    if (version >= WithOpacity) file << style.alfa / 255.0 << feature.sentido;
    if (version >= WithAltitudes) file << double(style.altura) << style.altura_techo;
    if (version >= WithPenStyle) file << style.estilo_linea;
}

// ---- The form with flags

void ReadStyle(RecordReader& in, TAttrLines& style) {
    // Reads what Guarda_Fitx_AttrLines writes; a change to one needs the same in the other. Line
    // width and line style take one signed byte each, so they range from -128 to 127.
    style.color = in.Read<unsigned>();
    style.color_relleno = in.Read<unsigned>();
    style.estilo_relleno = in.Read<uint8_t>();
    style.ancho_pix = in.Read<int8_t>();
    style.max_mpix = in.Read<float>();
    // An opacity of 100 is stored as about 0.39216. Multiplied by 255 this may come out just below
    // 100, and the small amount added there keeps the cut to an integer from giving 99.
    style.alfa = OpacityFromShare(in.Read<float>());
    style.altura = in.Read<float>();
    style.altura_techo = in.Read<float>();
    style.estilo_linea = in.Read<int8_t>();
}

void ReadRings(RecordReader& in, TPolilineaCoords& feature) {
    const int rings = in.Read<int>();
    // A damaged count is refused here, before memory is taken for it.
    if (!in.MayReserve(rings, sizeof(int))) return;
    feature.poly_counts = std::make_unique<TPolyCounts>(TPolyCounts{rings, 1});
    for (int i = 0; i < rings; i++) feature.poly_counts->counts[i] = in.Read<int>();
}

bool RingsFit(const TPolilineaCoords& feature) {
    // Rings may cover fewer vertices than there are, but not more. With 10 vertices, counts of 6
    // and 5 leave 4 and then -1, which is refused. The wider type keeps the subtraction from
    // overflowing.
    long long left = feature.puntos.Numero();
    for (int i = 0; feature.poly_counts && i < feature.poly_counts->counts.Numero(); i++) {
        const int count = feature.poly_counts->counts[i];
        if (count < 0 || (left -= count) < 0) return false;
    }
    return true;
}

// The block ends within the right area's id.
void ReadRouting(RecordReader& in, TFicheroZKV& file, TExtRoutingInfo& road) {
    uint8_t bytes[kRoutingBlockSize];
    // The block is read past RecordReader::Take, so a short read has to be reported to `in` by
    // hand.
    if (!in.Ok() || !file.LeeTokenBin(bytes, sizeof bytes)) return void(in.Fail());
    ByteReader block(bytes, sizeof bytes);
    for (int* id : {&road.id, &road.start_restrict_1, &road.start_restrict_2, &road.end_restrict_1,
                    &road.end_restrict_2})
        *id = block.I32();
    for (int16_t* number :
         {&road.left_start_adress, &road.left_end_adress, &road.right_start_adress, &road.right_end_adress})
        *number = block.I16();
    road.left_area_id = block.I64();
    road.right_area_id = block.U16();
}

void WriteRouting(TFicheroZKV& file, const TExtRoutingInfo& road) {
    // Each value is written by itself, so no padding of the struct gets into the file. The types
    // of the fields decide the size: changing one would break the fixed 38 bytes that ReadRouting
    // expects.
    const auto raw = [&](auto... values) { (file.PonTokenBin(&values, sizeof values), ...); };
    raw(road.id, road.start_restrict_1, road.start_restrict_2, road.end_restrict_1, road.end_restrict_2);
    raw(road.left_start_adress, road.left_end_adress, road.right_start_adress, road.right_end_adress);
    raw(road.left_area_id, uint16_t(road.right_area_id));
}

void ReadFlaggedForm(TPolilineaCoords& feature, RecordReader& in, TFicheroZKV& file, int version) {
    const int blocks = in.Read<uint8_t>();
    feature.capa_id = in.Read<int>();
    feature.nombre = in.Text();
    feature.sentido = in.Read<int8_t>();
    feature.nivel = in.Read<uint8_t>();
    // A block that isn't in the file must not leave behind what the feature had before.
    feature.attr_lines.reset();
    feature.attr_font.reset();
    feature.poly_counts.reset();
    feature.ext_routing.reset();

    if (blocks & HasStyle) ReadStyle(in, feature.Act_AttrLines());
    if (blocks & HasFont) {
        // Act_AttrFont comes first because the next line uses attr_font directly.
        feature.Act_AttrFont().tamanyo = in.Read<short>();
        feature.attr_font->angulo = in.Read<short>();
    }
    if (blocks & HasRings && version >= WithRings) ReadRings(in, feature);
    if (blocks & HasRouting) {
        TExtRoutingInfo& road = feature.RoutingInfo();
        if (version >= WithRouting) ReadRouting(in, file, road);
        if (version >= WithTmc) road.tmc = in.Text();
    }
}

bool StoresRings(const TPolilineaCoords& feature, int version) {
    // Other ring counts aren't stored: Guarda_Fitx_Polig then writes the vertices through
    // ClosedRings, and the reader calls CalculaPolyCounts.
    return version >= WithRings && feature.poly_counts && feature.poly_counts->explicitas;
}

void WriteFlaggedForm(const TPolilineaCoords& feature, TFicheroZKV& file, int version) {
    // Bits for rings and routing are set only if this version has such a block, as the reader
    // would otherwise look for a block it can't expect.
    const int blocks = (feature.attr_lines ? HasStyle : 0) | (feature.attr_font ? HasFont : 0) |
                       (StoresRings(feature, version) ? HasRings : 0) |
                       (feature.ext_routing && version >= WithRouting ? HasRouting : 0);
    file << uint8_t(blocks) << feature.capa_id << feature.nombre << feature.sentido << feature.nivel;
    if (blocks & HasStyle) TPolilineaCoords::Guarda_Fitx_AttrLines(file, *feature.attr_lines);
    if (blocks & HasFont) file << feature.attr_font->tamanyo << feature.attr_font->angulo;
    if (blocks & HasRings) {
        std::vector<int> counts;
        feature.ForEachRing([&](int, int count) { counts.push_back(count); });
        file << int(counts.size());
        for (const int count : counts) file << count;
    }
    if (blocks & HasRouting) {
        WriteRouting(file, *feature.ext_routing);
        if (version >= WithTmc) file << feature.ext_routing->tmc;
    }
}

// ---- What both end with

void ReadTail(TPolilineaCoords& feature, RecordReader& in, int version) {
    // Read and dropped, to get past the 8 bytes that this one version has here.
    if (version == WithReservedNumber) in.Read<double>();
    // This decides whether the vertices carry values, which is why the tail has to come before
    // them.
    if (version >= WithVertexValues) feature.tipo_dato_aux = in.Read<uint8_t>();
    if (version < WithIcon || !in.Read<uint8_t>()) return;
    // The file holds just the icon's name, and the picture is looked up by it. An empty name
    // leaves the style untouched.
    if (const DString icon = in.Text(); icon.strlen())
        feature.Act_AttrLines().icono = CacheBMP->Carga_DIB_searching(icon.c_str());
}

void WriteTail(const TPolilineaCoords& feature, TFicheroZKV& file, int version) {
    if (version == WithReservedNumber) file << 0.0;
    if (version >= WithVertexValues) file << feature.tipo_dato_aux;
    if (version < WithIcon) return;
    const TDibIGyMask* icon = feature.attr_lines ? feature.attr_lines->icono : nullptr;
    file << (icon != nullptr);
    if (icon) file << icon->nom_fitx.nom_fitx_sinext();
}

}  // namespace

// Appends to the vertices that are already there. tipo_dato_aux must be set before the call, as it
// tells whether each vertex is followed by a value.
bool TPolilineaCoords::Lee_Fitx(TFicheroZKV& file, EProyeccion form) {
    RecordReader in(file);
    const int kind = in.Read<int>(), count = in.Read<int>();
    const bool withValues = HasVertexValues(*this, file);
    const int size = form == PROY_UTM ? kUtmVertexSize : kDegreesVertexSize;
    // A refused count returns before anything in the feature has changed.
    if (!in.MayReserve(count, size) || count > kMostVertices) return false;

    tipo = ETipoPolil(uint8_t(kind));
    puntos.Num_Maximo(puntos.Numero() + count, true);
    for (int i = 0; i < count && in.Ok(); i++) {
        TPuntoCoord& p = puntos.Anyade();
        in.Take(size, [&] { p.Lee(file, form); });
        if (withValues) p.SetAux(in.Read<long long>());
    }
    // Also needed after a failure, since some vertices may have been added by then.
    VerticesChanged();
    return in.Ok();
}

void TPolilineaCoords::Guarda_Fitx(TFicheroZKV& file, EProyeccion form) const {
    WriteVertices(*this, ClosedRings(), file, form);
}

bool TPolilineaCoords::Lee_Fitx_Polig(TFicheroZKV& file, EProyeccion form, int version) {
    RecordReader in(file);
    version < WithFlags ? ReadOldForm(*this, in, version) : ReadFlaggedForm(*this, in, file, version);
    ReadTail(*this, in, version);
    // The vertices are read only if the attributes were complete, and the rings can be checked
    // only once the vertices are there. On failure the counts go, as they may not fit, but other
    // fields keep what was read.
    if (!in.Ok() || !Lee_Fitx(file, form) || !RingsFit(*this)) {
        poly_counts.reset();
        return false;
    }
    CalculaPolyCounts();
    return true;
}

void TPolilineaCoords::Guarda_Fitx_Polig(TFicheroZKV& file, EProyeccion form, int version) const {
    (version < WithFlags ? WriteOldForm : WriteFlaggedForm)(*this, file, version);
    WriteTail(*this, file, version);
    // Rings that the record doesn't state go out through ClosedRings; otherwise the vertices are
    // written just as they are stored.
    if (poly_counts && !StoresRings(*this, version))
        Guarda_Fitx(file, form);
    else
        WriteVertices(*this, Vertices(), file, form);
}

void TPolilineaCoords::Guarda_Fitx_AttrLines(TFicheroZKV& file, const TAttrLines& style, int) {
    file << style.color.color << style.color_relleno.color << style.estilo_relleno << int8_t(style.ancho_pix)
         << style.max_mpix << float(style.alfa / 255.0) << style.altura << style.altura_techo
         << int8_t(style.estilo_linea);
}

bool TPolilineaCoords::GravaStream(TFicheroStreamElementoGPS& s) {
    if (s.formato == kGpxStream) return false;
    TFicheroZKV& file = *s.fichero;
    file.SetTokenMode(true);
    file << kStreamVersion;
    // HasVertexValues asks the file for its version, so the number written above isn't enough.
    file.Version = kStreamVersion;
    Guarda_Fitx_Polig(file, PROY_LatLon, kStreamVersion);
    file << (capa.get() != nullptr);
    if (capa) {
        file << capa->fitx_icono;
        Guarda_Fitx_AttrLines(file, capa->attr_dia);
    }
    return true;
}

bool TPolilineaCoords::LeeStream(TFicheroStreamElementoGPS& s) {
    if (s.formato == kGpxStream) return false;
    TFicheroZKV& file = *s.fichero;
    file.SetTokenMode(true);
    RecordReader in(file);
    const int version = in.Read<int>();
    if (version != WithPenStyle && version != WithIcon && version != WithFlags) {
        s.error = "Error in version in TPolilineaCoords::LeeStream";
        return false;
    }
    file.Version = version;
    // Reading into a feature of its own leaves this one unchanged when the record turns out to be
    // damaged.
    TPolilineaCoords read;
    // Lee_Fitx_Polig has its own RecordReader, so its failure must be passed on to this one. The
    // reads below then give 0 and skip the layer.
    if (!read.Lee_Fitx_Polig(file, PROY_LatLon, version)) in.Fail();
    if (version == WithFlags && in.Read<uint8_t>()) {  // the look of its former layer isn't kept
        // The values are read all the same, so that the file stands behind the record for whatever
        // follows.
        in.Text();
        TAttrLines style;
        ReadStyle(in, style);
    }
    if (!in.Ok()) {
        s.error = DamagedFileText(file);
        return false;
    }
    CopyExactly(read);
    return true;
}

DString DamagedFileText(const TFicheroZKV& file) {
    const char* format = PtrIdiomaDef->Mapas[20600];  // "The file %s is cut off or damaged at byte %s."
    DString place, text;
    // The position is turned into text because the message takes both of its arguments as strings,
    // the name first.
    place << file.PosActual64();
    text.Dsprintf(format, file.Nombre().c_str(), place.c_str());
    return text;
}
