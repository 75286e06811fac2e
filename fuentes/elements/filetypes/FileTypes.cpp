#include "elements/filetypes/FileTypes.h"

#include <algorithm>
#include <map>

#include "base/TRegistroUsuario.h"
#include "elements/filetypes/FileTypeTable.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

using namespace tipos_archivo;

TFormatosPlugIn FormatosPlugIn;

// Those that the user chose, by kind of dialog; TA_Ninguno: the main one.
static std::map<ETipoArchivo, DString> carpetas_usuario;

static DString Texto(const char* plantilla) {
    const bool mayuscula = *plantilla == '^';
    DString t = plantilla + mayuscula;
    TIdiomaDef::Sustituye_Id_Idioma(t);
    if (mayuscula) t.Primera_Letra_Mayusculas();
    return t;
}

// The folders that a row of the tables names.
static DString Carpetas(const char* nombres) {
    static constexpr struct {
        std::string_view nombre;
        const char* (TConfig::*carpeta)(bool todas) const;
    } listas[] = {{"Vuelos", &TConfig::GetDirVuelos}, {"Maps2", &TConfig::GetDirMapas},
                  {"Balizas", &TConfig::GetDirWpts},  {"Rutas", &TConfig::GetDirRutas},
                  {"Fotos", &TConfig::GetDirFotos},   {"Perfiles", &TConfig::GetDirPerfiles}};
    DString todas;
    const TPalabrasStr palabras(DString(nombres), ";");
    for (int i = 0; i < palabras.Numero; ++i) {
        std::string_view nombre = palabras[i];
        DString una;
        if (nombre == "IconsPlay") una = Config->dir_icons_play;
        if (nombre == "3D") una = Config->dir_symbols_3D;
        if (nombre[0] == '/') una = TStringNomFitx(TStringNomFitx::Ret_Path_Exe()) << palabras[i];
        const bool toda = nombre.ends_with('*');
        nombre.remove_suffix(toda);
        for (const auto& l : listas)
            if (l.nombre == nombre) una = (Config->*l.carpeta)(toda);
        if (!una.strlen()) continue;
        todas.AddCommaSical(";");
        todas << una;
    }
    return todas;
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

void TVecDatosSubtipo::AnyadeF(ESubtipoArchivo subtipo, DString& filtro, bool solo_mpvf) {
    if (subtipo == ST_MPVF && solo_mpvf) {
        ::Anyade(*this, filtro, subtipo, "VarnoGPS Fast Vector Maps (*.MPVF)", "MPVF", "");
        return;
    }
    const auto* fila = std::ranges::find(subtipos, subtipo, &FilaSubtipo::subtipo);
    if (fila == std::end(subtipos)) return;
    ::Anyade(*this, filtro, subtipo, Texto(fila->descripcion), fila->extensiones, Carpetas(fila->carpetas));
}

void TVecDatosSubtipo::AnyadePlugIn(const char* nombre, const char* extension, const char* carpeta,
                                    DString& filtro) {
    DString descripcion = nombre;
    descripcion << " (*." << extension << ")";
    ::Anyade(*this, filtro, ST_PlugIn, descripcion, extension, carpeta);
}

void TVecDatosSubtipo::AnyadeTodosAlPrincipio(const char* descripcion, DString& filtro, const char* carpeta) {
    if (Numero() < 2) return;
    DString lista, patrones;
    for (const TDatosSubtipo& s : *this)
        for (const DString& e : s.extensiones) {
            lista.AddCommaSical(",");
            lista << "*." << e;
            patrones.AddCommaSical(";");
            patrones << "*." << e;
        }
    lista.A_Minusculas();
    DString entrada = descripcion;
    entrada << " (" << lista << ")";
    if (entrada.strlen() > 40) entrada = PtrIdiomaDef->DudazUZI[299];  // "All known formats"
    entrada << "|" << patrones << "|" << filtro;
    filtro = entrada;

    auto* s = new TDatosSubtipo;
    Anyade(s, 0);
    s->extensiones.Anyade(DString());
    s->carpeta = carpeta;
}

void TVecDatosSubtipo::PonTipoConocido(ETipoArchivo tipo) {
    for (TDatosSubtipo& s : *this)
        if (s.tipo == TA_Ninguno) s.tipo = tipo;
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
        if (tipo != TA_Ninguno && s.tipo != TA_Ninguno && s.tipo != tipo) continue;
        for (const DString& e : s.extensiones)
            if (nom.es_extension(e)) return i;
    }
    return -1;
}

ESubtipoArchivo TVecDatosSubtipo::BuscaSubtipo_Por_Extension(const TStringNomFitx& nom,
                                                             ETipoArchivo tipo) const {
    const int i = Busca_Por_Extension(nom, tipo);
    return i < 0 ? ST_Todos : (*this)[i].subtipo;
}

// ---- The kinds of dialogs

static void Anyade_Pasos(std::span<const Paso> pasos, const char* carpeta, TVecDatosSubtipo& lista,
                         DString& filtro, bool guardar) {
    const auto& plug = FormatosPlugIn;
    const unsigned ahora = ESCRIBIBLES | (guardar ? GUARDAR : ABRIR) | (EsModoProto() ? PROTO : NO_PROTO) |
                           (Registro.EsVarnoGPS_Ulsen() ? ULSEN : SIEMPRE);
    for (const Paso& p : pasos) {
        if (p.cuando & ~ahora) continue;
        const bool escribibles = p.cuando & ESCRIBIBLES;
        switch (p.que) {
            case Literal:
                filtro.AddCommaSical("|");
                filtro << Texto(p.texto);
                break;
            case Todos:
                lista.AnyadeTodosAlPrincipio(Texto(p.texto), filtro);
                break;
            case TodosConCarpeta:
                lista.AnyadeTodosAlPrincipio(Texto(p.texto), filtro, carpeta);
                break;
            case SoloMPVF:
                lista.AnyadeF(ST_MPVF, filtro, true);
                break;
            case FiltrosTrack:
            case FiltrosTrackTodos:
                Anyade_Filtros_Track(lista, filtro, guardar, p.que == FiltrosTrackTodos);
                break;
            case FiltrosDem:
                Anyade_Filtros_Dem(lista, filtro, guardar);
                break;
            case PlugInTrack:
                plug.GetListaFormatosTrack(lista, filtro, guardar);
                break;
            case PlugInWpts:
                plug.GetListaFormatosWpts(lista, filtro, guardar);
                break;
            case PlugInRaster:
                plug.GetListaFormatosRaster(lista, filtro, escribibles);
                break;
            case PlugInDEM:
                plug.GetListaFormatosDEM(lista, filtro, false);
                break;
            case PlugInMapas:
                plug.GetListaFormatosMapas(lista, filtro, false);
                break;
            case PlugInVectImport:
                plug.GetListaFormatosMapasVectImport(lista, filtro, false);
                break;
            default:
                lista.AnyadeF(ESubtipoArchivo(p.que), filtro);
        }
    }
}

void Anyade_Filtros_Track(TVecDatosSubtipo& lista, DString& filtro, bool guardar, bool con_todos) {
    Anyade_Pasos(pasos_track, "", lista, filtro, guardar);
    if (con_todos && !guardar) lista.AnyadeTodosAlPrincipio(PtrIdiomaDef->Vuelos[0], filtro);  // "tracks"
}

void Anyade_Filtros_Dem(TVecDatosSubtipo& lista, DString& filtro, bool guardar) {
    Anyade_Pasos(pasos_dem, "", lista, filtro, guardar);
}

bool Obten_Strings_Tipo(ETipoArchivo tipo, bool guardar, const TStringNomFitx& propuesto,
                        TFormatosDialogo& f) {
    f.indice = 0;
    const auto* fila = std::ranges::find(tipos, tipo, &FilaTipo::tipo);
    if (fila == std::end(tipos)) return false;

    const DString propia = Carpetas(fila->carpetas);
    Anyade_Pasos(fila->pasos, propia, f.lista, f.filtro, guardar);
    if (!guardar || (tipo != TA_Mapas && tipo != TA_MapasConvertir)) f.extension = fila->extension;
    if (tipo == TA_Vuelos && propuesto.extension().strlen()) f.extension = propuesto.extension();
    if (tipo == TA_General) f.indice = Config->Windows.Last_Open_Format;

    f.carpeta = carpetas_usuario[tipo];
    if (!f.carpeta.strlen()) f.carpeta = propia;
    if (!f.carpeta.strlen()) f.carpeta = carpetas_usuario[TA_Ninguno];
    f.lista.PonTipoConocido(tipo);
    return true;
}

void Set_Dir_Usuario(ETipoArchivo tipo, const char* carpeta) { carpetas_usuario[tipo] = carpeta; }
void Ini_Nom_Archivos(const char* carpeta) { carpetas_usuario[TA_Ninguno] = carpeta; }
void datos_dlg_archivos_DeleteGlobals() { carpetas_usuario.clear(); }
