// A zone's own file, ZNA or MPV, and the others that it is read from.
#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "files/Warning_VarnoGPS.h"
#include "files/io/TFicheroThreaded.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/zones/ZoneFiles.h"
#include "geo/datums/TListaDatums.h"
#include "mapindex/host/TPlugInVectorMapLoader.h"
#include "polylines/convert/DrawingFiles.h"
#include "polylines/convert/TDibujoVectorial.h"
#include "polylines/set/TLabelCoord.h"
#include "routing/network/TRedesMapa.h"
#include "settings/TConfig.h"
#include "vectormaps/zones/TZonaMapa.h"

namespace {

// The version from which each part is there.
enum ZoneVersion {
    WithPlace = 2,
    WithProtectedText = 3,
    WithMarker = 4,
    WithSecondOutline = 5,
    WithOutline = 6,
    WithNetworks = 7,
    WithLabels = 8,
    WithMemory = 9,
    WithSecondCount = 10,
    WithLayers = 12,
    WithReservedBlock = 13,
    WithMagic = 17,
    With3DFlag = 19,
    WithLevels = 23,
    WithFlagB = 24,
    WithAddressIndex = 25,
    WithProjectionText = 27,
    WithIconsLast = 29,
    WithUtf8 = 32,
    WithIconsFirst = 33,
    // GravateComo writes this version and Lee__ZNA refuses higher ones, so a new part needs its
    // own entry and a higher Newest together, with reader and writer changed in the same order.
    Newest = 33,
};
constexpr int kMagic = 0x780044CE, kOutlineVersion = 1, kUtf8 = 65001, kEightBits = 1;
constexpr char kPlainBlock = 'J', kEncipheredBlock = 'H';

bool HasExtension(const TStringNomFitx& file, std::initializer_list<const char*> extensions) {
    return std::ranges::any_of(extensions,
                               [&](const char* extension) { return file.es_extension(extension); });
}

bool SkipOutline(TFicheroZKV& file, EProyeccion form) {
    // Reads the outline into a temporary only to move the file on to the next part; the zone's own
    // outline is not touched.
    return TPolilineaCoords().Lee_Fitx_Polig(file, form, kOutlineVersion);
}

// A count of records that the rest of the file can hold.
bool ReadCount(TFicheroZKV& file, int& count) {
    // Asked before the read, which may itself reach the end. With 10 bytes left after the count,
    // 11 is refused, so a corrupt figure can't start a huge loop.
    const bool there = !file.eof();
    file >> count;
    return there && count >= 0 && count <= file.FileSize64() - file.PosActual64();
}

}  // namespace

// ---- Reading

bool TZonaMapa::Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    if (!HasExtension(file, {"ZNA", "DBX", "TXT"}))
        return Fail(error, DString("Unknown file format: ") << file);
    return ReadFile(file, error, monitor, false, false);
}

bool TZonaMapa::Lee_Cabecera(const TStringNomFitx& file, DString& error, TMonitorProc* monitor,
                             TPolilineaCoords& border, bool forIndex) {
    if (!HasExtension(file, {"ZNA", "MPV", "DBX", "TXT", "GML"}))
        return Fail(error, DString("Unknown vector map file extension: ") << file);
    // A header can be read well and still give no extent: version 1 has no corners, for instance.
    // A failed header leads to the full read too.
    if (!ReadFile(file, error, monitor, true, forIndex) || !extent.filled) {
        // Only the features tell where it lies.
        error = "";
        if (!ReadFile(file, error, monitor, false, forIndex)) return false;
        // The features served only to find the bounds. They are dropped again and the extent is
        // put back from this copy, so the caller gets no more than a header's worth of data.
        const TRectCoord whole = extent;
        features.lineas.Vacia();
        extent = whole;
    }
    border.SetVertices(outline.Vertices());
    border.VerticesChanged();
    return true;
}

bool TZonaMapa::ReadFile(const TStringNomFitx& name, DString& error, TMonitorProc* monitor, bool headerOnly,
                         bool forIndex) {
    const TStringNomFitx file = name;  // which may be this zone's own
    const bool own = HasExtension(file, {"ZNA", "MPV"});
    Vacia();
    if (!(own ? Lee__ZNA(file, error, monitor, headerOnly, forIndex)
              : ReadForeign(file, error, monitor, headerOnly))) {
        // No text and no stop by the user means that a reader simply met bad data, so the general
        // message is given; after a stop the error may stay empty.
        if (!error.strlen() && !TMonitorProc::HayStop(monitor))
            error = DString("The file is corrupted: ") << file;
        Vacia();
        return false;
    }
    nombre = file;
    if (!headerOnly) Crea_Rects(monitor);
    TeGuarde();
    // A zone from a foreign format counts as new, since its data is in no ZNA or MPV file yet.
    bits.nuevo = !own;
    return true;
}

bool TZonaMapa::ReadForeign(const TStringNomFitx& file, DString& error, TMonitorProc* monitor,
                            bool headerOnly) {
    const auto read = file.es_extension("DBX") ? Lee_DBX : file.es_extension("GML") ? Lee_GML : Lee_OpenAir;
    ZoneHeader header;
    if (!read(features, header, file, error, headerOnly, monitor)) return false;
    // No conversion follows here, so the readers must deliver coordinates on the configured datum.
    datum = Config->Coordenadas.Datum;
    extent = header.bounds;
    outline.SetVertices(header.outline);
    outline.VerticesChanged();
    paintable3D = header.airspaces;
    if (header.metresPerPixel) Set_Escala_Mpix(*header.metresPerPixel);
    if (header.projection != PROY_None) features.proyeccion.Set_Proyeccion(header.projection);
    return true;
}

bool TZonaMapa::Lee__ZNA(const TStringNomFitx& name, DString& error, TMonitorProc* monitor, bool headerOnly,
                         bool forIndex) {
    TFicheroThreaded file;
    if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, &error)) return false;
    file >> fileVersion_;
    // "This needs a newer version of the program"
    if (fileVersion_ > Newest) return Fail(error, PtrIdiomaDef->DudazUZI[49]);
    // Has to be set before the first text is read, and the datum's name comes next.
    file.Codepage = fileVersion_ >= WithUtf8 ? kUtf8 : kEightBits;
    EProyeccion form = PROY_UTM;
    if (fileVersion_ < 1 || !ReadHeader(file, form, error, monitor, forIndex)) return false;
    if (headerOnly) return true;

    char marker = kPlainBlock;
    // Files older than version 4 have no marker and are taken as plain; an enciphered block is
    // refused before its bytes are parsed as features.
    if (fileVersion_ >= WithMarker) file >> marker;
    if (marker == kEncipheredBlock)
        return Fail(error, DString("Error 43 reading polygons section: the file is enciphered. ") << name);
    if (!Lee_Poligonos(file, form, monitor)) return false;
    features.ordenado_por_capa = true;  // its streets join where they meet
    // Kept because datum is about to change, while the networks further on still have to be read
    // with the file's own.
    const int fileDatum = datum;
    if (const int internal = Config->Coordenadas.Datum; datum != internal) {
        features.Cambia_Datums_Todo(datum, internal);
        datum = internal;
    }
    // The index lies right after the networks, with no offset to find it by, so it is read only if
    // they were read in full.
    if (ReadNetworks(file, fileDatum, monitor) && fileVersion_ >= WithAddressIndex)
        ReadAddressIndex(file, name);
    return !TMonitorProc::HayStop(monitor);
}

// The map is of use without them. False: what follows them can't be found.
bool TZonaMapa::ReadNetworks(TFicheroThreaded& file, int fileDatum, TMonitorProc* monitor) {
    constexpr int kWarningNumber = 100003;
    TRedesMapa* networks = fileVersion_ >= WithNetworks ? CreaRed() : nullptr;
    if (!networks || file.FileSize64() - file.PosActual64() <= 1) return false;
    DString error;
    if (networks->Lee_Fitx(file, false, fileDatum, monitor, error)) return true;
    if (error.strlen()) Warning_VarnoGPS(kWarningNumber, error << ": " << file.Nombre(), 1);
    return false;
}

// Parts come in a fixed order with nothing to mark where one starts, so each test on the version
// must match what was written. A version 12 file, for example, has place, outline and layers, but
// its header ends before the reserved block and the magic number.
bool TZonaMapa::ReadHeader(TFicheroZKV& file, EProyeccion& form, DString& error, TMonitorProc* monitor,
                           bool forIndex) {
    const int version = fileVersion_;
    DString text;
    file >> text;
    datum = Datums->Obten_Datum_Str(text);
    if (datum < 0) return Fail(error, DString(PtrIdiomaDef->DudazUZI[56]) << text);  // "Unknown datum: "
    if (version >= WithPlace && !ReadPlace(file, form, error)) return false;
    if (version >= WithProtectedText) file >> noEditableZones >> text;
    if (version >= WithOutline && !SkipOutline(file, form)) return false;
    if (version >= WithMemory) file >> memoryEstimate_;
    if (version >= WithLayers && !ReadLayers(file, error, monitor, forIndex)) return false;
    if (int reservedBytes; version >= WithReservedBlock) {
        file >> flagC_;
        // The block tells its own length, so it is skipped whatever it holds; WriteHeader gives it
        // 0 bytes.
        if (!ReadCount(file, reservedBytes) || !file.Skip(reservedBytes)) return false;
    }
    if (version >= WithMagic) {
        int magic;
        char unused;
        file >> magic >> unused;
        // A wrong number shows that an earlier part is damaged or was read out of step, so the
        // whole read fails.
        if (magic != kMagic) return false;
    }
    if (version >= With3DFlag) file >> paintable3D;
    // Versions 29 to 32 keep the icon path here; from 33 on, ReadLayers has already read it ahead
    // of the layers.
    if (version >= WithIconsLast && version < WithIconsFirst) {
        file >> text;
        if (text.strlen()) SetPathIcons(text);
    }
    return true;
}

bool TZonaMapa::ReadPlace(TFicheroZKV& file, EProyeccion& form, DString& error) {
    int mode;
    file >> mode;
    if (mode != PROY_UTM && mode != PROY_LatLon) return Fail(error, "Campo sist_coords deberia ser cero!");
    // The outlines, features and labels are read in this form as well. A version 1 file has no
    // place and keeps the caller's PROY_UTM.
    form = EProyeccion(mode);
    TPuntoCoord corners[2];
    for (TPuntoCoord& corner : corners) {
        corner.Lee(file, form);
        // ReadHeader has set datum by now. The corners go to datum -1, which is also the one that
        // WriteHeader names.
        corner.Convierte_Datum(datum, -1);
    }
    if (corners[0].Rellenado() && corners[1].Rellenado()) extent = TRectCoord(corners[0], corners[1]);

    TProyeccion& projection = features.proyeccion;
    if (DString text; fileVersion_ >= WithProjectionText) {
        file >> text;
        if (text.strlen() && !projection.Lee_IMP(text, error)) return false;
    } else {
        projection.Lee_ZNA(file);
    }
    // A zone number below 1 means that none is chosen. The best one for the middle of the extent
    // is taken, so the corners have to be read first.
    if (projection.Get_Proyeccion() == PROY_UTM && projection.Get_Zona_UTM().numero < 1 && extent.filled)
        projection.SetZonaOptima(extent.Centro());
    double scale;
    file >> scale;
    if (scale > 0) imposedScale_ = scale;
    return true;
}

bool TZonaMapa::ReadLayers(TFicheroZKV& file, DString& error, TMonitorProc* monitor, bool forIndex) {
    TCapasPolilineasMain& layers = features.capas;
    DString icons;
    if (fileVersion_ >= WithIconsFirst) file >> icons;
    if (icons.strlen() && !forIndex) SetPathIcons(icons);
    if (!layers.LeeL(file, error, nullptr, monitor, forIndex)) return false;
    if (TListaIdiomasCapas languages;
        fileVersion_ >= WithLevels &&
        !features.niveles.LeeL(file, error, nullptr, languages, monitor, forIndex))
        return false;
    if (fileVersion_ >= WithFlagB) file >> flagB_;
    return true;
}

bool TZonaMapa::Lee_Poligonos(TFicheroZKV& file, EProyeccion form, TMonitorProc* monitor) {
    int count, ignored;
    if ((fileVersion_ >= WithSecondOutline && !SkipOutline(file, form)) || !ReadCount(file, count))
        return false;
    if (fileVersion_ >= WithSecondCount) file >> ignored;
    TMonitorProc::Start(monitor, count);
    for (int i = 0; i < count; i++) {
        TPolilineaCoords& feature = features.NewFeature();
        if (!feature.Lee_Fitx_Polig(file, form, fileVersion_) || (monitor && !monitor->Incre())) return false;
        // A record without points is taken out again at once, while it is still the last, so
        // Numero may end up below count.
        if (!feature.puntos.Numero()) features.lineas.Elimina(features.Numero() - 1);
    }
    if (fileVersion_ < WithLabels) return true;
    if (!ReadCount(file, count)) return false;
    for (int i = 0; i < count && !file.eof(); i++) {
        TLabelCoord label;
        label.Lee(file, form);
        features.Anyade_Label(label);
    }
    return true;
}

// ---- Writing

void TZonaMapa::WriteHeader(TFicheroZKV& file, int version) {
    DString datumName, projection;
    Datums->Obten_Str(datumName, -1);
    if (!features.proyeccion.Es_NULL()) features.proyeccion.Guarda_IMP(projection);
    // The mode written here is what ReadPlace takes back as the form, so the shapes after it have
    // to be written as PROY_LatLon too.
    file << version << datumName << int(PROY_LatLon);
    for (const TPuntoCoord& corner : {extent.ExtremoSW(), extent.ExtremoNE()})
        (extent.filled ? corner : TPuntoCoord(TPuntoGrados(0, 0))).Graba(file, PROY_LatLon);
    file << projection << imposedScale_ << noEditableZones << "";
    outline.Guarda_Fitx_Polig(file, PROY_LatLon, kOutlineVersion);
    file << unsigned(Memoria_Estimada(true)) << GetPathIcons().nom_fitx_ext();
    features.capas.GuardaL(file, 0, nullptr, file.Codepage);
    features.niveles.GuardaL(file, 0, file.Codepage);
    // The 0 is the length of the reserved block, and the dash fills the byte that ReadHeader reads
    // as unused.
    file << flagB_ << flagC_ << 0 << kMagic << '-' << paintable3D;
}

bool TZonaMapa::Guarda_Poligonos(TFicheroZKV& file, int version, TMonitorProc* monitor) const {
    constexpr int kSecondCount = 0, kLabelCount = 0;
    outline.Guarda_Fitx_Polig(file, PROY_LatLon, kOutlineVersion);
    file << features.Numero() << kSecondCount;
    TMonitorProc::Start(monitor, features.Numero());
    for (const TPolilineaCoords& feature : features.lineas) {
        feature.Guarda_Fitx_Polig(file, PROY_LatLon, version);
        if (monitor && !monitor->Incre()) return false;
    }
    file << kLabelCount;
    return true;
}

bool TZonaMapa::GravateComo(const TStringNomFitx& name, DString& error, TMonitorProc* monitor, const char*) {
    const TStringNomFitx target = name;
    // An export is a copy and not the zone's new home, so its name, version and modified state are
    // not updated here.
    if (HasExtension(target, {"SHP", "E00", "DWG", "DXF", "DGN", "MP"}))
        return Exporta_Vectorial(target, error, monitor, ProjectionForExport(target, extent), DatumExport);
    if (!HasExtension(target, {"MPV", "ZNA"}))
        return Fail(error, DString("Unknown file format: ") << target.extension());

    TFicheroZKV file;
    if (!file.Abre(target, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe, &error))
        return false;
    file.Codepage = kUtf8;
    WriteHeader(file, Newest);
    file << kPlainBlock;
    // An empty network block is written when the zone has none, so that the address index stays
    // where Lee__ZNA looks for it.
    TRedesMapa none;
    TRedesMapa& networks = GetRedesMapa() ? *GetRedesMapa() : none;
    const bool whole = Guarda_Poligonos(file, Newest, monitor) &&
                       networks.Guarda_Fitx(file, nullptr, monitor, error) && WriteAddressIndex(file, error);
    // CierraEx comes first in the test so that the file is closed after a failure too, and it is
    // told whether the content is whole. Only after a good close does the zone take the new name
    // and count as saved.
    if (!file.CierraEx(whole, &error) || !whole) return false;
    nombre = target;
    fileVersion_ = Newest;
    TeGuarde();
    bits.nuevo = false;
    return true;
}

bool TZonaMapa::Exporta_Vectorial(const TStringNomFitx& target, DString& error, TMonitorProc* monitor,
                                  TProyeccion projection, int exportDatum) {
    TDibujoVectorial drawing;
    return features.Guarda_Dibujo_Vectorial(drawing, InFileUnits(projection), exportDatum, monitor, error) &&
           Guarda_Dibujo_Vectorial(target, drawing, error, monitor);
}

TStringNomFitx TZonaMapa::Get_Nom_Guardar_Como() const {
    TStringNomFitx name = nombre;
    // GravateComo doesn't write PLT, so the proposed name gets an extension that it does.
    if (name.es_extension("PLT")) name.Cambia_Ext("ZNA");
    return name;
}

bool TZonaMapa::RequierePreguntarProy(const TStringNomFitx& file) const {
    return HasExtension(file, {"DGN", "DXF", "DWG", "SHP"});
}
