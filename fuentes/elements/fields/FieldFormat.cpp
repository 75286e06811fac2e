#include "elements/fields/FieldFormat.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "elements/TElementoGPS.h"
#include "elements/fields/Fields.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/math/Rounding.h"
#include "settings/TConfig.h"

static bool Es_Distancia_Navegacion(int campo) {
    switch (campo) {
        case CAMPO_NavDistanceToNextPoint:
        case CAMPO_NavDistanceToDestination:
        case CAMPO_NavDistanceToRoute:
        case CAMPO_NavDistanceToPartner:
        case CAMPO_NavDistanceToNextNotice:
        case CAMPO_WaypointDistance:
            return true;
        default:
            return campo >= CAMPO_NavDistanceToPoi1 && campo <= CAMPO_NavDistanceToPoi5;
    }
}

// Between points that may lie beside each other, or a day's drive apart.
static bool Es_Distancia_Tramo(int campo) {
    return campo == CAMPO_LegDistanceFromPreviousWaypoint || campo == CAMPO_DistanceFromPreviousPoint;
}

static bool Se_Queda_el_Texto(TEnumTipoMagnitudes m) {
    switch (m) {
        case MAG_Tiempo:
        case MAG_Fecha:
        case MAG_Coordenada:
        case MAG_Campo_Comanda:
        case MAG_Tipo_Proyeccion:
            return true;
        default:
            return Unidades.IsMagnitudeString(m);
    }
}

TFormatoCampo::TFormatoCampo(TEnumCampo campo, TEnumTipoMagnitudes magnitud, const TParamsRetValCampo& p)
    : campo_(campo),
      magnitud_(magnitud),
      p_(p),
      es_texto_(Se_Queda_el_Texto(magnitud)),
      navegacion_(Es_Distancia_Navegacion(campo)) {
    if (es_texto_ || magnitud == MAG_Booleano) return;
    del_usuario_ = Unidades.Unidad_Por_Defecto(magnitud);
    internacional_ = Unidades.Unidad_Internacional(magnitud);
    decimales_ = Unidades.Decimales_Display(magnitud);
    cifras_ = Unidades.Cifras_Display(magnitud);
    if (navegacion_) pocas_cifras_desde_ = Config->TiempoReal.XX_OffRoadOnRoadMode == 0 ? 1000 : 5;
}

// Converts the value, and n, which may have been rounded for the eye.
void TFormatoCampo::A_Unidad(TValCampo& val, double& n) const {
    if (navegacion_ && val.unidad == UNI_Metro) {  // to the nearest hundred
        if (n > 500) n += 49;
        if (n < -500) n -= 49;
    }
    int& unidad = val.unidad;
    if (unidad == UNI_Nula || unidad == -1) unidad = del_usuario_;
    if (unidad == UNI_Hora)
        unidad = std::abs(n) < 120 ? UNI_Segundo : std::abs(n) < 4000 ? UNI_Minuto : UNI_Hora;
    if (unidad == UNI_Metro && (navegacion_ || Es_Distancia_Tramo(campo_)) && std::abs(n) > 1000)
        unidad = UNI_Kilometro;
    const auto a = TEnumUnidades(unidad);
    if (a != internacional_) {
        const double exacto = Unidades.Convierte(val.valor, magnitud_, internacional_, a);
        n = n == val.valor ? exacto : Unidades.Convierte(n, magnitud_, internacional_, a);
        val.valor = exacto;
    }
}

int TFormatoCampo::Decimales(double& n, int unidad) const {
    const double tamanyo = std::abs(n);
    int d = decimales_;
    if (magnitud_ == MAG_Velocidad && tamanyo > 10) d = 0;
    if (campo_ == CAMPO_NavTimeToPartner && unidad == UNI_Segundo) d = 0;
    if ((magnitud_ == MAG_Distancia || magnitud_ == MAG_Radio) && n > 1) {  // four figures
        d = n < 10 ? 3 : n < 100 ? 2 : n < 1000 ? 1 : 0;
        if (unidad == UNI_Metro) d = std::min(d, 1);
    }
    if (navegacion_) {
        d = tamanyo < pocas_cifras_desde_ && unidad != UNI_Metro ? 1 : 0;
        if (unidad == UNI_Metro && tamanyo > 99) {
            const int paso = tamanyo > 500 ? 100 : 10;
            n = std::trunc(n / paso) * paso;
        }
    }
    if (campo_ == CAMPO_TrackPositionError || campo_ == CAMPO_NavHeartRatePercentOfMaximum ||
        campo_ == CAMPO_NavHeartRatePercentOfReserve)
        d = 0;
    if (magnitud_ == MAG_Escala_Mapa && tamanyo < 10) d = tamanyo < 1 ? 2 : 1;
    return d;
}

// The last digit goes up as soon as anything visible is left behind it.
static void Escribe_Numero(DString& texto, double n, int decimales) {
    static constexpr float subidas[] = {0.49f, 0.049f, 0.0049f, 0.00049f};
    if (decimales < 0) {
        texto << n;
        return;
    }
    const double subida = subidas[std::min(decimales, 3)];
    const double least_negative = decimales > 0 ? std::pow(10.0, -decimales) / 2 : 1;  // never "-0"
    n = n > 0 ? n + subida : n <= -least_negative ? n - subida : 0;
    char t[400];
    const char* fin = std::to_chars(t, t + sizeof t, n, std::chars_format::fixed, decimales).ptr;
    if (decimales == 1 && fin - t >= 3 && fin[-1] == '0') fin -= 2;
    texto.Anyade(t, size_t(fin - t));
}

void TFormatoCampo::Formatea(TValCampo& val) const {
    if (es_texto_) return;
    if (magnitud_ == MAG_Booleano) {
        val.texto = val.valor > 0.5 ? PtrIdiomaDef->Windows.Si : PtrIdiomaDef->Windows.No;
        val.texto.Elimina_Umpersand();
        return;
    }
    double n = val.valor;
    if (!p_.internacional) A_Unidad(val, n);
    val.texto = "";
    if (!std::isfinite(n)) return;
    if (magnitud_ == MAG_Escala_Mapa && del_usuario_ == UNI_Escala_Mapa) val.texto = "1:";
    const int decimales = Decimales(n, val.unidad);
    constexpr double kFloatError = 1e-4;  // 75 degrees come back from a float of radians as 74.99999
    if (cifras_ > 0)
        val.texto << DString().Dsprintf("%0*d", cifras_, TruncInt(n + std::copysign(kFloatError, n)));
    else
        Escribe_Numero(val.texto, n, decimales);
    if (p_.con_unidad)
        val.texto << " "
                  << Unidades.Nombre_Unidad(p_.internacional ? internacional_ : TEnumUnidades(val.unidad));
}

void TElementoGPS::Prepara_String_Campo_S(TEnumCampo campo, TValCampo& val, TParamsRetValCampo& p,
                                          TEnumTipoMagnitudes magnitud) {
    TFormatoCampo(campo, magnitud, p).Formatea(val);
}

void TElementoGPS::Prepara_String_Campo(TEnumCampo campo, TValCampo& val, TParamsRetValCampo& p) {
    Prepara_String_Campo_S(campo, val, p, Magnitud_Campo(campo));
}
