// The binary form of layers, and the files that hold nothing else.
#include "drawing/symbols/TCacheBMP.h"
#include "elements/filetypes/TFicheroStreamElementoGPS.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/translations/TIdiomaDef.h"
#include "polylines/feature/RecordReader.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

// The block's versions, by what each one brought.
enum Version {
    // Version 1 holds only the id, the two colours, the visibility and one zoom limit. Later names
    // count up from here, so a new one goes just before Newest, which must then name it; one put
    // in between would shift the numbers that existing files carry.
    WithName = 2,
    WithOpacity,
    WithFillStyle,
    WithWidths,
    WithPenStyle,
    WithNearLimitAndIcon,
    WithRoadClass,
    WithSpeed,
    WithActiveLayer,
    WithGlobalType,
    WithSublayers,
    WithLabelFlag,
    WithShownSublayers,
    WithFillOptions,
    WithLanguages,
    WithFeatureCount,
    WithNightAndSharing,
    Newest = WithNightAndSharing
};
// Fails to compile when a version is added or removed, as a reminder that the numbers are part of
// the file format.
static_assert(Newest == 18);

// The shortest record is that of version 1: id 4 bytes, two colours 4 each, visibility 1 and a
// double of 8, which makes 21.
constexpr int kMostLayers = 100000, kShortestRecord = 21;
constexpr int kBinaryStream = 1;
constexpr int kReadText = TFicheroZKV::MF_Read | TFicheroZKV::MF_Text;

// How many lists deep an element lies, following `padre` while it is a layer or a list. The top
// list gives 0, a layer in it 0, that layer's sublayer list 1, and a list below that 2.
int Nesting(const TElementoGPS& e) {
    return e.padre && (e.padre->Tipo() == OBJ_Layer || e.padre->Tipo() == OBJ_LayerList)
               ? Nesting(*e.padre) + (e.Tipo() == OBJ_LayerList)
               : 0;
}

// The answer is false in every case, so that readers can end with `in.Ok() || Damaged(...)` and
// set the error only on failure.
bool Damaged(const TFicheroZKV& file, DString& error) {
    error = DamagedFileText(file);
    return false;
}

bool UnknownFormat(const TStringNomFitx& name, DString& error) {
    error = PtrIdiomaDef->Mapas[24];  // "Unknown kind of file:"
    error << ' ' << name;
    return false;
}

// The fields must be read in the order and with the types in which TCapaPolilineas::GuardaL writes
// them, under the same version tests; one mismatch would shift all that follows.
void ReadLook(TCapaPolilineas& layer, RecordReader& in, int version) {
    TAttrLines& style = layer.attr_dia;
    if (version >= WithOpacity) style.alfa = OpacityFromShare(in.Read<double>());
    if (version >= WithFillStyle) style.estilo_relleno = in.Read<uint8_t>();
    if (version >= WithWidths) {
        style.ancho_pix = in.Read<int8_t>();
        style.ancho_metros = float(in.Read<double>());
    }
    if (version >= WithPenStyle) style.estilo_linea = in.Read<short>();
    if (version >= WithNearLimitAndIcon) {
        layer.zoom_prox = float(in.Read<double>());
        layer.fitx_icono = in.Text();
    }
}

// Into a list of its own, without icons.
bool ReadList(TCapasPolilineas& list, TFicheroZKV& file, DString& error, TListaIdiomasCapas& languages) {
    RecordReader in(file);
    const int version = in.Read<int>();
    if (version <= 0) {
        error = "Error: Layer file corrupted";
        return false;
    }
    if (version > Newest) {
        error << PtrIdiomaDef->DudazUZI[49];  // "This needs a newer version of the program"
        return false;
    }
    const int count = in.Read<int>();
    // Tested before any layer is made, so that a damaged count can't ask for a huge list. The
    // nesting limit also ends the recursion between this function and TCapaPolilineas::LeeL, which
    // call each other for sublayers.
    if (count > kMostLayers || !in.MayReserve(count, kShortestRecord) ||
        Nesting(list) > TCapasPolilineas::kDeepestNesting)
        return Damaged(file, error);
    for (int i = 0; i < count; i++)
        if (!list.AddLayer(LAYER_NotSet).LeeL(file, version, error, nullptr, languages, nullptr, true))
            return false;
    if (version >= WithActiveLayer)
        if (TCapaPolilineas* active = list.Busca(in.Read<int>())) {
            // Visibility is put back after the call, so that the value stored with the layer holds
            // whatever SetCapaActiva does to it.
            const bool visible = active->bits.visible;
            list.SetCapaActiva(active);
            active->bits.visible = visible;
        }
    return in.Ok() || Damaged(file, error);
}

// A text without layers changes nothing.
bool ReadLayerText(TCapasPolilineasMain& layers, TFicheroZKV& file) {
    TCapasPolilineasMain read;
    // The icon path and languages are lent to the list being read and taken back with its layers,
    // so `layers` is touched only once the text has proved to hold some.
    read.path_iconos = layers.path_iconos;
    read.idiomas = layers.idiomas;
    read.Lee_IMP(file, nullptr);
    if (!read.TieneHijos()) return false;
    layers.Vacia();
    layers.TakeLayersOf(read);
    layers.path_iconos = read.path_iconos;
    layers.idiomas = read.idiomas;
    layers.Linka(TCapasPolilineasMain::LinkByType, nullptr);
    return true;
}

}  // namespace

// ---- A layer

void TCapaPolilineas::GuardaL(TFicheroZKV& file, int version, int codepage) {
    // The text with its languages is preferred to the plain name; LeeL passes what it reads
    // through Filtra to fill both again. A codepage of 0 leaves it unconverted.
    DString name = nombre_idiomas.strlen() ? nombre_idiomas : nombre;
    if (codepage) name.ChangeCodepage(codepage);
    file << idcapa << attr_dia.color.color << attr_dia.color_relleno.color << bool(bits.visible)
         << double(zoom_dist);
    if (version >= WithName) file << name;
    // Opacity is stored as a share of 255: an `alfa` of 51 is written as 0.2.
    if (version >= WithOpacity) file << attr_dia.alfa / 255.0;
    if (version >= WithFillStyle) file << attr_dia.estilo_relleno;
    if (version >= WithWidths) file << int8_t(attr_dia.ancho_pix) << double(attr_dia.ancho_metros);
    if (version >= WithPenStyle) file << attr_dia.estilo_linea;
    if (version >= WithNearLimitAndIcon) file << double(zoom_prox) << fitx_icono;
    if (version >= WithRoadClass) file << clase_ruta;
    if (version >= WithSpeed) file << velocidad;
    if (version >= WithGlobalType) file << tipo_global;
    if (version >= WithSublayers) {
        // A flag tells whether a sublayer list follows. That list is a whole block with its own
        // version, count and active layer, which is why LeeL hands it to ReadList.
        file << (subcapas != nullptr);
        if (subcapas) subcapas->GuardaL(file, version, codepage);
    }
    if (version >= WithLabelFlag) file << etiquetar;
    if (version >= WithShownSublayers) file << ver_subcapas;
    if (version >= WithFillOptions) file << int8_t(opciones_relleno);
    if (version >= WithFeatureCount) file << num_entidades;
    if (version >= WithNightAndSharing)
        file << altura << attr_noche.color.color << attr_noche.color_relleno.color;
    UpdateEscalasMPix();
}

bool TCapaPolilineas::LeeL(TFicheroZKV& file, int version, DString& error, const char*,
                           TListaIdiomasCapas& languages, TMonitorProc*, bool withoutIcons) {
    RecordReader in(file);
    idcapa = in.Read<int>();
    attr_dia.color = in.Read<unsigned>();
    attr_dia.color_relleno = in.Read<unsigned>();
    bits.visible = in.Read<uint8_t>() != 0;
    zoom_dist = float(in.Read<double>());
    if (version >= WithName) {
        nombre = in.Text();
        languages.Filtra(nombre, nombre_idiomas);
    }
    ReadLook(*this, in, version);
    if (version >= WithRoadClass) clase_ruta = in.Read<uint8_t>();
    if (version >= WithSpeed) velocidad = in.Read<float>();
    if (version >= WithGlobalType) tipo_global = in.Read<int>();
    if (version >= WithSublayers && in.Read<uint8_t>()) {
        subcapas.reset();
        if (!ReadList(Sublayers(), file, error, languages)) return false;
    }
    if (version >= WithLabelFlag) etiquetar = in.Read<uint8_t>();
    if (version >= WithShownSublayers) ver_subcapas = in.Read<uint8_t>();
    if (version >= WithFillOptions) opciones_relleno = in.Read<int8_t>();
    if (version >= WithFeatureCount) num_entidades = in.Read<int>();
    // Night begins as a copy of day, because blocks before version 18 have no night colours and
    // newer ones store only these two. It has to follow ReadLook, or the widths and styles read
    // there would be missing from it.
    attr_noche = attr_dia;
    if (version >= WithNightAndSharing) {
        altura = in.Read<float>();
        attr_noche.color = in.Read<unsigned>();
        attr_noche.color_relleno = in.Read<unsigned>();
    }
    UpdateEscalasMPix();
    if (!withoutIcons) {
        Load_Icon();
        if (subcapas) subcapas->LoadIcons();
    }
    return in.Ok() || Damaged(file, error);
}

// Writes the layer's features, not its settings: the set does the work, told by an option such as
// "layer=7" which layer is meant. The option goes into a copy of the stream, so that of the caller
// stays. False when the layer belongs to no set.
bool TCapaPolilineas::GravaStream(TFicheroStreamElementoGPS& s) {
    s.fichero->SetTokenMode(true);
    DString options("layer=");
    options << idcapa;
    TFicheroStreamElementoGPS features(s);
    features.opciones = options;
    return GetPolilineas() && GetPolilineas()->GravaStream(features);
}

bool TCapaPolilineas::LeeStream(TFicheroStreamElementoGPS& s) {
    s.fichero->SetTokenMode(true);
    return false;
}

// ---- A list

void TCapasPolilineas::GuardaL(TFicheroZKV& file, int version, int codepage) {
    if (version <= 0) version = Newest;
    file << version << lista.Numero();
    for (TCapaPolilineas& layer : lista) layer.GuardaL(file, version, codepage);
    if (version >= WithActiveLayer) file << GetNumCapaActiva(false, false);
}

bool TCapasPolilineas::LeeL(TFicheroZKV& file, DString& error, const char*, TListaIdiomasCapas& languages,
                            TMonitorProc*, bool withoutIcons) {
    // Reading goes into a separate list, and the present layers are dropped only after it has
    // succeeded, so a damaged file leaves them alone. Icons are loaded last, for the layers that
    // were taken over.
    TCapasPolilineas read(nullptr, es_clase);
    if (!ReadList(read, file, error, languages)) return false;
    Vacia();
    TakeLayersOf(read);
    if (!withoutIcons) LoadIcons();
    return true;
}

bool TCapasPolilineas::GravaStream(TFicheroStreamElementoGPS& s) {
    if (s.formato != kBinaryStream) return false;
    s.fichero->SetTokenMode(true);
    GuardaL(*s.fichero, Newest, 0);
    return true;
}

bool TCapasPolilineas::LeeStream(TFicheroStreamElementoGPS& s) {
    if (s.formato != kBinaryStream) return false;
    s.fichero->SetTokenMode(true);
    TListaIdiomasCapas languages;
    return LeeL(*s.fichero, s.error, nullptr, languages, s.monitor, false);
}

// Falls back on the name of the map that holds the list. The extension becomes that of the text
// form even for a list named "roads.vlayb".
TStringNomFitx TCapasPolilineas::Get_Nom_Guardar_Como() const {
    TStringNomFitx name = nombre;
    if (!name.strlen() && padre)
        if (const TElementoGPS* const map = padre->GetPadreTipo(OBJ_Map)) name = map->nombre;
    name.Cambia_Ext("vlay");
    return name;
}

// ---- The top list

void TCapasPolilineasMain::GuardaL(TFicheroZKV& file, int version, const char* sharedName, int codepage) {
    if (version <= 0) version = Newest;
    if (version >= WithLanguages) file << version;
    // From version 18 the block's length stands here, written as 0 first because it is known only
    // at the end. It leaves out its own four bytes: with the length at 4 and the end at 104 it is
    // 96. The position then returns to the end, so that later writing goes on after the block.
    const long long lengthPlace = file.PosActual64();
    if (version >= WithNightAndSharing) file << 0 << (sharedName ? sharedName : "");
    if (version >= WithLanguages) file << idiomas.lista;
    TCapasPolilineas::GuardaL(file, version, codepage);
    if (version < WithNightAndSharing) return;
    const long long end = file.PosActual64();
    file.Posicionate64(lengthPlace);
    file << int(end - lengthPlace - int(sizeof(int)));
    file.Posicionate64(end);
}

bool TCapasPolilineasMain::LeeL(TFicheroZKV& file, DString& error, const char* icons, TMonitorProc* monitor,
                                bool withoutIcons) {
    if (icons && *icons) CacheBMP->CargaTodoZip(icons);
    const long long start = file.PosActual64();
    RecordReader in(file);
    const int version = in.Read<int>();
    // A copy, stored in `idiomas` only after the layers were read, so a failure changes neither.
    TListaIdiomasCapas languages = idiomas;
    if (version < WithLanguages || version > Newest) {  // the list block begins here, or is refused
        // Before version 16 the number just read belongs to the list block, which must read it
        // again. From 16 on the list has a second one of its own, so nothing is rewound.
        file.Posicionate64(start);
    } else {
        if (version >= WithNightAndSharing) in.Read<int>(), in.Text();
        languages.Lee_Header(in.Text());
    }
    if (!in.Ok()) return Damaged(file, error);
    if (!TCapasPolilineas::LeeL(file, error, icons, languages, monitor, withoutIcons)) return false;
    idiomas = languages;
    Linka(LinkByType, monitor);
    return true;
}

// Looks ahead only: the position is restored, and `sharedName` stays as it was for blocks older
// than version 18.
bool TCapasPolilineasMain::SmellNameL(TFicheroZKV& file, DString&, TStringNomFitx& sharedName) {
    const long long start = file.PosActual64();
    RecordReader in(file);
    if (in.Read<int>() >= WithNightAndSharing) {
        in.Read<int>();
        sharedName = in.Text();
    }
    file.Posicionate64(start);
    return true;
}

void TCapasPolilineasMain::SkipAllL(TFicheroZKV& file) {
    const long long start = file.PosActual64();
    RecordReader in(file);
    if (in.Read<int>() >= WithNightAndSharing) {
        // A negative length counts as 0, so that the position never moves back; when the skip
        // fails, it goes to the end of the file.
        if (!file.Skip(std::max(in.Read<int>(), 0))) file.Posicionate64(file.FileSize64());
        return;
    }
    file.Posicionate64(start);
    DString error;
    // Older blocks have no length, so the way past one is to read it into a list that is thrown
    // away, without icons.
    TCapasPolilineasMain().LeeL(file, error, nullptr, nullptr, true);
}

bool TCapasPolilineasMain::Lee(const TStringNomFitx& name, DString& error, TMonitorProc* monitor) {
    return LeeX(name, error, nullptr, monitor);
}

// The extension decides the form: "vlayb" is binary, "vlay" is text, and others are refused.
// `icons` matters only for the binary form.
bool TCapasPolilineasMain::LeeX(const TStringNomFitx& name, DString& error, const char* icons,
                                TMonitorProc* monitor) {
    TFicheroZKV file;
    if (name.es_extension("vlayb")) {
        if (file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary))
            return LeeL(file, error, icons, monitor, false);
        error.Dsprintf(PtrIdiomaDef->DudazUZI[50], name.c_str());  // "File not found: %s"
        return false;
    }
    if (!name.es_extension("vlay")) return UnknownFormat(name, error);
    if (!file.Abre(name, kReadText, &error)) return false;
    if (ReadLayerText(*this, file)) return true;
    error.Dsprintf(PtrIdiomaDef->Mapas[20601], name.c_str());  // "The file %s holds no layers."
    return false;
}

bool TCapasPolilineasMain::Lee_vlay_Str(const char* text) {
    TFicheroZKVdatos file(kReadText, DString(text));
    return ReadLayerText(*this, file);
}

bool TCapasPolilineasMain::GravateComo(const TStringNomFitx& name, DString& error, TMonitorProc*,
                                       const char*) {
    const bool binary = name.es_extension("vlayb");
    if (!binary && !name.es_extension("vlay")) return UnknownFormat(name, error);
    TFicheroZKV file;
    const int form = binary ? TFicheroZKV::MF_Binary : TFicheroZKV::MF_Text;
    if (!file.Abre(name, TFicheroZKV::MF_Write | TFicheroZKV::MF_Safe | form, &error)) return false;
    binary ? GuardaL(file, Newest, nullptr, 0) : Guarda_IMP(file, 0, &idiomas);
    // The writers above report nothing, so the result of closing is what tells the caller whether
    // the file was saved.
    return file.CierraEx(true, &error);
}
