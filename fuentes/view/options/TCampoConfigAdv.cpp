#include "view/options/TCampoConfigAdv.h"

#include <cmath>

#include "base/TTemps.h"
#include "commands/Commands.h"
#include "elements/TElementoGPS.h"
#include "elements/colours/TColorVariableHipsometrico.h"
#include "files/markup/TItemXML.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/math/Rounding.h"
#include "settings/PlatformFilter.h"
#include "settings/TConfig.h"
#include "view/TVisor_VarnoGPS_Comun.h"

bool cSearchStr(const DString& texto, const DString& filtro) {
    DString simple = filtro;
    simple.SimplificaAcentosEnyesEtc();
    return !filtro.strlen() || texto.strstrpos(simple, 0, false, true, true) >= 0;
}

bool TCampoConfigBase::SetSearchFilter(const DString& filtro) {
    DString nombre;
    Nombre_Campo(campo, nombre);
    return encontrado = cSearchStr(nombre, filtro);
}

static TEnumTipoMagnitudes Magnitud_Clase(int clase) {
    switch (clase) {
        case CO_Contador:
        case CO_Lista:
            return MAG_Contador;
        case CO_Booleano:
            return MAG_Booleano;
        case CO_Carpeta:
            return MAG_Path;
        case CO_Fichero:
            return MAG_Nombre_Fichero;
        case CO_Porcentaje:
            return MAG_Porcentaje;
        case CO_Color:
            return MAG_Color;
        case CO_Hipsometrico:
            return MAG_Hipsometrico;
        default:
            return MAG_Nula;
    }
}

TCampoConfigAdv::TCampoConfigAdv(const DString& nombre, int clase, const DString& sec, const DString& clave,
                                 const DString& c3, TEnumTipoMagnitudes magnitud,
                                 const DString& comanda_param, TVisor_VarnoGPS_Comun* visor, int mostrar)
    : TCampoConfigBase(visor),
      clase_(clase),
      sec_(sec),
      clave_(clave),
      magnitud_(magnitud == MAG_Nula ? Magnitud_Clase(clase) : magnitud) {
    DString registrado;
    if (clase == CO_Unidad) {
        registrado << "CnfU::" << int(magnitud);
    } else {
        registrado << "CnfA::" << sec << "/" << clave;
        if (c3.strlen()) registrado << "/" << c3;
    }
    DString etiqueta = nombre;
    if (comanda_param.strlen()) {
        registrado << "/c=" << comanda_param;
        comanda = comanda_param.atoi();
        if (const int coma = comanda_param.strchr(','); coma >= 0)
            parametro = comanda_param.SubString(coma + 1);
        if (!etiqueta.strlen()) NomComanda(comanda, etiqueta, parametro);
    }
    campo = RegistraCampo(registrado, etiqueta, magnitud_, -1, comanda, mostrar);
}

void TCampoConfigAdv::Anyade_Value(const TItemXML& item) {
    if (VerificaPlataform(item) && *item["id"] && *item["Text"])
        valores_.Anyade(new TValCampo(Datof(item["id"]), item["Text"], nullptr));
}

// ---- Reading

bool TCampoConfigAdv::Retorna_Val_Campo_Global0(TValCampo& val, bool con_unidad) {
    if (clase_ == CO_Unidad) {
        val.texto = Unidades.Nombre_Unidad(Unidades.Unidad_Por_Defecto(magnitud_), true);
        return true;
    }
    val.texto.SetPrecision_Floats(7);
    Config->GetValorStr(sec_, clave_, val.texto);
    val.valor = val.texto.atof();
    if (clase_ == CO_Numero) val.texto.Print_Float_NoZeros(val.valor);
    if (magnitud_ == MAG_Dif_Tiempo) {
        TDifTemps t;
        t.Lee_Hora(val.texto);
        val.valor = t;
    } else if (magnitud_ == MAG_Fecha) {
        TTemps t;
        t.Lee_Fecha_mmm_Hora(val.texto);
        val.valor = t.Segs1970();
        t.A_str_dd_mm_aaaa(val.texto);
    }
    for (const TValCampo& v : valores_)
        if (std::abs(v.valor - val.valor) < 1e-6) {
            val.texto = v.texto;
            TIdiomaDef::Sustituye_Id_Idioma(val.texto);
            return true;
        }
    switch (magnitud_) {
        case MAG_Color:
        case MAG_Booleano:
            val.valor = val.texto.atoi();
            val.texto = "";
            break;
        case MAG_Contador:
            val.texto = "";
            break;
        case MAG_Hipsometrico:
            val.texto = " ";
            break;
        case MAG_Tipo_Letra:
            val.tipo = 4;
            break;
        default: {
            TParamsRetValCampo p{false, con_unidad};
            TElementoGPS::Prepara_String_Campo_S(campo, val, p, magnitud_);
        }
    }
    return true;
}

bool TCampoConfigAdv::Get_Lista_Campo(VectorP<TValCampo>& lista) {
    if (clase_ == CO_Unidad) {
        VectorS<DString> nombres;
        Unidades.Rellena_Lista_Combo(nombres, magnitud_);
        for (int i = 0; i < nombres.Numero(); i++) lista.Anyade(new TValCampo(i, nombres[i], nullptr));
        return true;
    }
    for (const TValCampo& v : valores_) {
        auto* copia = new TValCampo(v);
        TIdiomaDef::Sustituye_Id_Idioma(copia->texto);
        lista.Anyade(copia);
    }
    return lista.Numero() > 0;
}

// ---- Storing

bool TCampoConfigAdv::Cambia_Unidad(const TValCampo& val) {
    VectorS<DString> nombres;
    Unidades.Rellena_Lista_Combo(nombres, magnitud_);
    for (int i = 0; i < nombres.Numero(); i++)
        if (nombres[i] == val.texto) {
            Unidades.Cambia_Default_Unit(magnitud_, Unidades.Unidad_Lista(magnitud_, i));
            if (visor) visor->Invalidate(nullptr);
            return true;
        }
    return false;
}

// What was typed, in the international unit.
static double A_Internacional(TValCampo& val, TEnumTipoMagnitudes m) {
    const TEnumUnidades si = Unidades.Unidad_Internacional(m);
    if (val.unidad == UNI_Nula || val.unidad == -1) val.unidad = Unidades.Unidad_Por_Defecto(m);
    if (val.unidad != UNI_Nula && val.unidad != si) {
        val.valor = Unidades.Convierte_a_Metrico(val.valor, m);
        val.unidad = si;
    }
    return val.valor;
}

static bool Empieza_Numero(const DString& t) {  // a unit may follow
    int i = 0;
    while (t[i] == ' ') i++;
    if (t[i] == '-' || t[i] == '+') i++;
    return Disdigit(t[i]) || (t[i] == '.' && Disdigit(t[i + 1]));
}

// Only numbers may be typed there.
bool TCampoConfigAdv::Es_Numero() const {
    switch (magnitud_) {
        case MAG_Nula:
            return clase_ == CO_Numero;
        case MAG_Distancia:
        case MAG_Altitud:
        case MAG_Velocidad:
        case MAG_Angulo:
        case MAG_Radio:
        case MAG_Contador:
        case MAG_Memoria:
        case MAG_Porcentaje:
        case MAG_Profundidad:
            return true;
        default:
            return false;
    }
}

bool TCampoConfigAdv::Modifica_Campo_Global(TValCampo& val, DString& error) {
    if (clase_ == CO_Unidad) return Cambia_Unidad(val);
    DString t = val.texto;
    if (clase_ == CO_Numero && magnitud_ == MAG_Nula) t.Sustituye(',', '.');
    if (Es_Numero() && t.strlen() && !valores_.Numero() && !Empieza_Numero(t)) {
        error.Dsprintf(PtrIdiomaDef->Opciones[300], t.c_str());  // ""%s" is not a number."
        return false;
    }
    if (const double typed = magnitud_ == MAG_Nula ? t.atof() : val.valor;
        Es_Numero() && !valores_.Numero() && !(typed >= least && typed <= most)) {
        // "The number must be between %s and %s."
        error.Dsprintf(PtrIdiomaDef->Opciones[20100], DString().Dsprintf("%.10g", least).c_str(),
                       DString().Dsprintf("%.10g", most).c_str());
        return false;
    }
    switch (magnitud_) {
        case MAG_Nula:
        case MAG_Path:
        case MAG_Nombre_Fichero:
        case MAG_Texto_2:
            break;
        case MAG_Distancia:
        case MAG_Altitud:
        case MAG_Velocidad:
        case MAG_Angulo:
        case MAG_Escala_Mapa:
        case MAG_Profundidad:
            t.Dsprintf("%.7f", A_Internacional(val, magnitud_));
            break;
        case MAG_Radio:
        case MAG_Memoria:
            t.Dsprintf("%.6f", A_Internacional(val, magnitud_));
            break;
        case MAG_Color:
            t.Dsprintf("0x%08X", unsigned(TruncInt64(val.valor)));
            break;
        case MAG_Dif_Tiempo:
            TDifTemps(val.valor).A_str_Hora(t, true, true, true, false);
            break;
        case MAG_Fecha:
            TTemps(val.valor).A_str_dd_mmm_aaaa__hora(t);
            break;
        case MAG_Contador:
        case MAG_Booleano:
        case MAG_Porcentaje:
            t.Print_Float_NoZeros(val.valor);
            break;
        default:
            return false;
    }
    if (visor)
        visor->Config_SetValorStr(sec_, clave_, t);
    else
        Config->SetValorStr(sec_, clave_, t);
    return true;
}

void TCampoConfigAdv::SetByDefault() {
    if (clase_ != CO_Unidad) Config->SetValorDefault(sec_, clave_);
}

// ---- Searching, painting

bool TCampoConfigAdv::SetSearchFilter(const DString& filtro) {
    return TCampoConfigBase::SetSearchFilter(filtro) ||
           (encontrado = cSearchStr(sec_, filtro) || cSearchStr(clave_, filtro));
}

bool TCampoConfigAdv::PintaPropiedad(IDC& idc, const TRectIG& r, TColorIG&, TColorIG&) {
    if (magnitud_ != MAG_Hipsometrico) return false;
    colores_hipsometricos.Pinta_Escala_Colores(idc, r, CAMPO_Ninguno, 2, nullptr);
    return true;
}
