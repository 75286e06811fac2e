#include "elements/filetypes/FileTypes.h"

#include <algorithm>
#include <map>

#include "base/TRegistroUsuario.h"
#include "elements/filetypes/FileTypeTable.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

using namespace file_types;

static constexpr bool StandsOnce(const SubtypeRow& format) {
    return std::ranges::count(kSubtypes, format.subtipo, &SubtypeRow::subtipo) == 1;
}
static_assert(std::ranges::all_of(kSubtypes, StandsOnce), "Two formats of kSubtypes have the same number.");

PlugInFormatHooks PlugInFormats;

// Those that the user chose, by kind of dialog; TA_None: the main one.
static std::map<ETipoArchivo, DString> userFolders;

static DString Texto(const char* template_text) {
    const bool capital = *template_text == '^';
    DString t = template_text + capital;
    TIdiomaDef::Sustituye_Id_Idioma(t);
    if (capital) t.Primera_Letra_Mayusculas();
    return t;
}

// The folders that a row of the tables names.
static DString Folders(const char* names) {
    static constexpr struct {
        std::string_view nombre;
        const char* (TConfig::*carpeta)(bool all) const;
    } kLists[] = {{"Vuelos", &TConfig::GetDirVuelos}, {"Maps2", &TConfig::GetDirMapas},
                  {"Balizas", &TConfig::GetDirWpts},  {"Rutas", &TConfig::GetDirRutas},
                  {"Fotos", &TConfig::GetDirFotos},   {"Perfiles", &TConfig::GetDirPerfiles}};
    DString all;
    const TPalabrasStr words(DString(names), ";");
    for (int i = 0; i < words.Numero; ++i) {
        std::string_view nombre = words[i];
        DString one;
        if (nombre == "IconsPlay") one = Config->playIconsFolder;
        if (nombre == "3D") one = Config->symbols3DFolder;
        if (nombre[0] == '/') one = TStringNomFitx(TStringNomFitx::Ret_Path_Exe()) << words[i];
        const bool whole = nombre.ends_with('*');
        nombre.remove_suffix(whole);
        for (const auto& l : kLists)
            if (l.nombre == nombre) one = (Config->*l.carpeta)(whole);
        if (!one.strlen()) continue;
        all.AddCommaSical(";");
        all << one;
    }
    return all;
}

// ---- The formats of a dialog

static TDatosSubtipo& Anyade(TVecDatosSubtipo& lista, DString& filtro, ESubtipoArchivo subtipo,
                             const char* descripcion, const char* extensiones, const char* carpeta) {
    auto* s = new TDatosSubtipo;
    lista.Anyade(s);
    s->subtipo = subtipo;
    s->carpeta = carpeta;
    DString(extensiones).Separa_En_Palabras(",", s->extensiones);
    filtro.AddCommaSical("|");
    filtro << descripcion << "|";
    for (int i = 0; i < s->extensiones.Numero(); ++i) filtro << (i ? ";*." : "*.") << s->extensiones[i];
    return *s;
}

// Of the files that open as tracks when nobody says what they are. A text may be many things.
static DString TrackExtensions() {
    DString list;
    EveryTrackExtension([&](std::string_view extension) {
        const std::string file = "a." + std::string(extension);
        const TTipoObjetoGPS kind = TipoExtension(file.c_str(), OBJ_None, TA_None, true);
        if (kind != OBJ_Track && kind != OBJ_Exchange) return true;
        list.AddCommaSical(",");
        list << file.c_str() + 2;
        return true;
    });
    return list;
}

void TVecDatosSubtipo::AnyadeF(ESubtipoArchivo subtipo, DString& filtro, bool onlyMpvf) {
    if (subtipo == ST_MPVF && onlyMpvf) {
        // "VarnoGPS Fast Vector Maps"
        ::Anyade(*this, filtro, subtipo, Texto("{E24108} (*.MPVF)"), "MPVF", "");
        return;
    }
    const auto* fila = std::ranges::find(kSubtypes, subtipo, &SubtypeRow::subtipo);
    if (fila == std::end(kSubtypes)) return;
    const DString extensions = subtipo == ST_Grupo_Vuelos ? TrackExtensions() : DString(fila->extensiones);
    ::Anyade(*this, filtro, subtipo, Texto(fila->descripcion), extensions, Folders(fila->carpetas));
}

void TVecDatosSubtipo::AddPlugIn(const char* nombre, const char* extension, const char* carpeta,
                                 DString& filtro) {
    const auto* known =
        std::ranges::find(kPlugInFormats, nombre, [](const auto& format) { return format.first; });
    DString descripcion = known == std::end(kPlugInFormats) ? DString(nombre) : Texto(known->second);
    descripcion << " (*." << extension << ")";
    ::Anyade(*this, filtro, ST_PlugIn, descripcion, extension, carpeta);
}

void TVecDatosSubtipo::AnyadeTodosAlPrincipio(const char* descripcion, DString& filtro, const char* carpeta) {
    if (Numero() < 2) return;
    DString lista, patterns;
    for (const TDatosSubtipo& s : *this)
        for (const DString& e : s.extensiones) {
            if (!(e == "CVS")) lista << (lista.strlen() ? "," : "") << "*." << e;  // which is a slip of CSV
            patterns.AddCommaSical(";");
            patterns << "*." << e;
        }
    lista.A_Minusculas();
    DString entry = descripcion;
    entry << " (" << lista << ")";
    if (entry.strlen() > 40) entry = PtrIdiomaDef->DudazUZI[299];  // "All known formats"
    entry << "|" << patterns << "|" << filtro;
    filtro = entry;

    auto* s = new TDatosSubtipo;
    Anyade(s, 0);
    s->extensiones.Anyade(DString());
    s->carpeta = carpeta;
}

void TVecDatosSubtipo::PonTipoConocido(ETipoArchivo tipo) {
    for (TDatosSubtipo& s : *this)
        if (s.tipo == TA_None) s.tipo = tipo;
}

int TVecDatosSubtipo::Busca(ESubtipoArchivo subtipo) const {
    for (int i = 0; i < Numero(); ++i)
        if ((*this)[i].subtipo == subtipo) return i;
    return -1;
}

int TVecDatosSubtipo::Busca_Por_Extension(const TStringNomFitx& nom, ETipoArchivo tipo) const {
    if (!nom.extension().strlen()) return -1;
    for (int i = 0; i < Numero(); ++i) {
        const TDatosSubtipo& s = (*this)[i];
        if (tipo != TA_None && s.tipo != TA_None && s.tipo != tipo) continue;
        for (const DString& e : s.extensiones)
            if (nom.es_extension(e)) return i;
    }
    return -1;
}

ESubtipoArchivo TVecDatosSubtipo::BuscaSubtipo_Por_Extension(const TStringNomFitx& nom,
                                                             ETipoArchivo tipo) const {
    const int i = Busca_Por_Extension(nom, tipo);
    return i < 0 ? ST_All : (*this)[i].subtipo;
}

// ---- The kinds of dialogs

static void AddSteps(std::span<const Paso> pasos, const char* carpeta, TVecDatosSubtipo& lista,
                     DString& filtro, bool guardar) {
    const auto& plug = PlugInFormats;
    const unsigned now = WRITABLE | (guardar ? SAVING : OPENING) | (EsModoProto() ? PROTO : NOT_PROTOTYPE) |
                         (Registro.EsVarnoGPS_Ulsen() ? ULSEN : ALWAYS);
    for (const Paso& p : pasos) {
        if (p.when & ~now) continue;
        const bool writable = p.when & WRITABLE;
        switch (p.what) {
            case Literal:
                filtro.AddCommaSical("|");
                filtro << Texto(p.texto);
                break;
            case All:
                lista.AnyadeTodosAlPrincipio(Texto(p.texto), filtro);
                break;
            case AllWithFolder:
                lista.AnyadeTodosAlPrincipio(Texto(p.texto), filtro, carpeta);
                break;
            case OnlyMpvf:
                lista.AnyadeF(ST_MPVF, filtro, true);
                break;
            case TrackFilters:
            case AllTrackFilters:
                Anyade_Filtros_Track(lista, filtro, guardar, p.what == AllTrackFilters);
                break;
            case DemFilters:
                Anyade_Filtros_Dem(lista, filtro, guardar);
                break;
            case PlugInTrack:
                plug.GetListaFormatosTrack(lista, filtro, guardar);
                break;
            case PlugInWpts:
                plug.GetListaFormatosWpts(lista, filtro, guardar);
                break;
            case PlugInRaster:
                plug.GetListaFormatosRaster(lista, filtro, writable);
                break;
            case PlugInDEM:
                plug.GetListaFormatosDEM(lista, filtro, false);
                break;
            case MapPlugIns:
            case ImageMapPlugIns:
                plug.GetListaFormatosMapas(lista, filtro, p.what == ImageMapPlugIns);
                break;
            case PlugInVectorImport:
                plug.GetListaFormatosMapasVectImport(lista, filtro, false);
                break;
            default:
                lista.AnyadeF(ESubtipoArchivo(p.what), filtro);
        }
    }
}

void Anyade_Filtros_Track(TVecDatosSubtipo& lista, DString& filtro, bool guardar, bool withAll) {
    AddSteps(kTrackSteps, "", lista, filtro, guardar);
    if (withAll && !guardar) lista.AnyadeTodosAlPrincipio(PtrIdiomaDef->Vuelos[0], filtro);  // "tracks"
}

void Anyade_Filtros_Dem(TVecDatosSubtipo& lista, DString& filtro, bool guardar) {
    AddSteps(kDemSteps, "", lista, filtro, guardar);
}

bool Obten_Strings_Tipo(ETipoArchivo tipo, bool guardar, const TStringNomFitx& proposed, DialogFormats& f) {
    f.indice = 0;
    const auto* fila = std::ranges::find(kTypes, tipo, &TypeRow::tipo);
    if (fila == std::end(kTypes)) return false;

    const DString own = Folders(fila->carpetas);
    AddSteps(fila->pasos, own, f.lista, f.filtro, guardar);
    if (!guardar || (tipo != TA_Mapas && tipo != TA_MapasConvertir)) f.extension = fila->extension;
    if (tipo == TA_Vuelos && proposed.extension().strlen()) f.extension = proposed.extension();
    if (tipo == TA_General) f.indice = Config->Windows.Last_Open_Format;

    f.carpeta = userFolders[tipo];
    if (!f.carpeta.strlen()) f.carpeta = own;
    if (!f.carpeta.strlen()) f.carpeta = userFolders[TA_None];
    f.lista.PonTipoConocido(tipo);
    return true;
}

void Set_Dir_Usuario(ETipoArchivo tipo, const char* carpeta) { userFolders[tipo] = carpeta; }
void Ini_Nom_Archivos(const char* carpeta) { userFolders[TA_None] = carpeta; }
void datos_dlg_archivos_DeleteGlobals() { userFolders.clear(); }
