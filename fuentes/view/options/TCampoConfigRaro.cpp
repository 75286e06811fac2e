#include "view/options/TCampoConfigRaro.h"

#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"
#include "view/options/SpecialRows.h"
#include "view/options/Joystick.h"

static TFilas& Filas() {
    static TFilas filas = [] {
        TFilas f;
        Filas_Idioma_Coordenadas(f);
        Filas_Dispositivos(f);
        Filas_Archivos(f);
        Filas_Datos(f);
        Filas_Joystick(f);
        return f;
    }();
    return filas;
}

static const TFilaOpciones* Fila(int numero) {
    const auto i = Filas().find(numero);
    return i == Filas().end() ? nullptr : &i->second;
}

void RegistraFila(int numero, TFilaOpciones fila) { Filas()[numero] = std::move(fila); }

static constexpr bool Entre(int n, int primero, int ultimo) { return n >= primero && n <= ultimo; }
static constexpr bool Es_Joystick(int n) { return Entre(n, 80, 91); }
static constexpr bool Es_Carpeta(int n) { return Entre(n, 281, 284); }

static TEnumTipoMagnitudes Magnitud_Fila(int n) {
    switch (n) {
        case 33:
        case 45:
            return MAG_Icono;
        case 34:
        case 51:
        case 67:
        case 69:
        case 72:
        case 73:
        case 74:
        case 75:
        case 90:
            return MAG_Booleano;
        case 53:
        case 103:
            return MAG_Contador;
        case 54:
            return MAG_Tipo_Letra;
        case 59:
            return MAG_Icono_3D;
        case 31:
            return TEnumTipoMagnitudes(50);
        default:
            return Es_Carpeta(n) ? MAG_Path : MAG_Nula;
    }
}

TCampoConfigRaro::TCampoConfigRaro(int numero, int aux, const char* nombre, TEnumCampo id,
                                   TVisor_VarnoGPS_Comun* visor)
    : TCampoConfigBase(visor), numero(numero), aux(aux) {
    campo = id;
    if (id != CAMPO_Ninguno) return;
    DString clave;
    clave << "CnfR::" << numero;
    if (aux) clave << aux;
    comanda = numero == 23 ? 1025 : -1;
    campo = RegistraCampo(clave, nombre, Magnitud_Fila(numero), -1, comanda, 1);
}

bool TCampoConfigRaro::Retorna_Val_Campo_Global0(TValCampo& val, bool con_unidad) {
    val.texto = "";
    const TFilaOpciones* f = Fila(numero);
    return f && f->valor && f->valor(*this, val, con_unidad);
}

bool TCampoConfigRaro::Modifica_Campo_Global(TValCampo& val, DString& error) {
    const TFilaOpciones* f = Fila(numero);
    return f && f->modifica && f->modifica(*this, val, error);
}

bool TCampoConfigRaro::Get_Lista_Campo(VectorP<TValCampo>& lista) {
    const TFilaOpciones* f = Fila(numero);
    return f && f->lista && f->lista(*this, lista);
}

TEnumTipoMagnitudes TCampoConfigRaro::Magnitud_Campo() const { return ::Magnitud_Campo(campo); }

bool TCampoConfigRaro::Campo_Global_Editable() const {
    if (Es_Joystick(numero)) return Campo_Global_Editable_Raro_Joystick(numero, aux);
    return numero != 50 && numero != 56 && !Entre(numero, 112, 114);
}

bool TCampoConfigRaro::EsVisible(TCampoConfigBase* anterior) const {
    const TFilaOpciones* f = Fila(numero);
    if (!encontrado || !f || (f->disponible && !f->disponible())) return false;
    if (Es_Joystick(numero)) return EsVisible_Raro_Joystick(numero, aux);
    if (numero == 51) return Config->TiempoReal.UseStaticNavigation_p != -1;
    if (Entre(numero, 282, 284) || Entre(numero, 302, 305)) {  // once the one before it is filled
        TValCampo val;
        return anterior && anterior->Retorna_Val_Campo_Global0(val, false) && val.texto.strlen();
    }
    return true;
}

bool TCampoConfigRaro::EsDeletable() const {
    DString usuario;
    switch (numero) {
        case 112:
            return GetLoginCredentials("Dropbox", usuario);
        case 113:
            return GetLoginCredentials("MyDruvel", usuario);
        case 114:
            return GetLoginCredentials("Amigos", usuario);
        default:
            if (Entre(numero, 282, 284)) {
                TConfigDirs& dirs = GetConfigDirListAux();
                dirs.Init(false);
                return dirs.Existe(numero - 281);
            }
            return Entre(numero, 301, 305);
    }
}

bool TCampoConfigRaro::Get_DataField_List(TEnumCampo, TstringConfig*& ajuste, TstringConfigRtng*& perfil) {
    auto& campos = Config->Campos;
    switch (numero) {
        case 107:
            ajuste = &campos.Fields_List_Waypoint, perfil = &campos.Campos_Resumen_Waypoint;
            return true;
        case 108:
            ajuste = &campos.Fields_List_Track, perfil = &campos.Campos_Resumen_Track_;
            return true;
        case 115:
            ajuste = &campos.Fields_List_TrackLegChangeAlarm;
            perfil = &Config->Tracks.Campos_Resumen_TrackLegChangeAlarm;
            return true;
        default:
            return false;
    }
}

TConfigDirs& TCampoConfigRaro::GetConfigDirListAux() const {
    auto& d = Config->Directorios;
    switch (aux) {
        case 3:
            return d.Vuelos;
        case 4:
            return d.Balizas;
        case 5:
            return d.Rutas;
        case 6:
            return d.Perfiles;
        case 7:
            return d.Fotos;
        default:
            return d.Maps2;
    }
}

bool TCampoConfigRaro::GetLoginCredentials(const char* servicio, DString& texto) const {
    if (OpcionesHooks.Credenciales && OpcionesHooks.Credenciales(servicio, texto)) return true;
    texto = PtrIdiomaDef->Menu[980];
    return false;
}
