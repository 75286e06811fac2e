#include "geo/positions/TPuntoGrados.h"

#include "base/DString.h"
#include "base/TCodePageHelper.h"
#include "files/TFicheroZKV.h"
#include "geo/GeoHooks.h"
#include "geo/math/Rounding.h"

// The angle texts that the program writes. Reading them is in AngleParser.cpp.

namespace {

double Grads(bool es_latitud, double grados) {
    return (es_latitud ? grados : grados - grados_latitud_paris) * 100 / 90;
}

}  // namespace

int TPuntoGrados::GradosY() const { return std::abs(TruncInt(y)); }
int TPuntoGrados::GradosX() const { return std::abs(TruncInt(x)); }
double TPuntoGrados::MinutosY_fl() const { return std::fabs(y) * 60 - GradosY() * 60.0; }
double TPuntoGrados::MinutosX_fl() const { return std::fabs(x) * 60 - GradosX() * 60.0; }

bool TPuntoGrados::Verifica_NoAberrante() const { return !(std::fabs(x) > 200 || std::fabs(y) > 92); }

const char* TPuntoGrados::CharGrados() {
    const char* signo = pCharGrados;
    if (!signo) pCharGrados = signo = DUString::default_codepage == 65001 ? "\xC2\xBA" : "\xBA";
    return signo;
}

void TPuntoGrados::A_Str(DString& texto, bool tabulador, int modo) const {
    DString lon;
    A_Str_Y(texto, modo);
    A_Str_X(lon, modo);
    texto << (tabulador ? '\t' : ' ') << lon;
}

void TPuntoGrados::A_Str_Y(DString& texto, int modo) const {
    texto = "";
    A_Str_Coord(true, texto, std::fabs(y), NorteSur(), modo);
}

void TPuntoGrados::A_Str_X(DString& texto, int modo) const {
    texto = "";
    A_Str_Coord(false, texto, std::fabs(x), EsteOeste(), modo);
}

void TPuntoGrados::A_Str_Y_GGMMSS(DString& grados, DString& minutos, DString& segundos) const {
    A_Str_Coord_GGMMSS(true, std::fabs(y), grados, minutos, segundos);
}

void TPuntoGrados::A_Str_X_GGMMSS(DString& grados, DString& minutos, DString& segundos) const {
    A_Str_Coord_GGMMSS(false, std::fabs(x), grados, minutos, segundos);
}

void TPuntoGrados::A_Str2Format(DString& texto, double valor, int decimales, int limite, int& acarreo) {
    int p = 1;
    for (int i = 0; i < decimales; i++) p *= 10;
    int entero = TruncInt(valor);
    double fraccion = (valor - entero) * p + 0.5;
    acarreo = 0;
    if (!(fraccion < p)) {
        fraccion = 0;
        acarreo = ++entero == limite;
        if (acarreo) entero = 0;
    }
    texto.Dsprintf("%02d.%0*d", entero, decimales, TruncInt(fraccion));
}

void TPuntoGrados::A_Str_Coord_GGMMSS(bool es_latitud, double valor, DString& grados, DString& minutos,
                                      DString& segundos, int modo) {
    grados = minutos = segundos = "";
    if (modo < 0) modo = GeoHooks.Modo_Grados_Min_Seg;
    int g = TruncInt(valor), acarreo = 0;
    double m = (valor - g) * 60;
    switch (modo) {
        case 0:
            grados.Dsprintf("%0.6f", valor);
            return;
        case 1:
            A_Str2Format(minutos, m, 3, 60, acarreo);
            break;
        case 2: {
            int m_entero = TruncInt(m);
            A_Str2Format(segundos, (m - m_entero) * 60, 1, 60, acarreo);
            m_entero += acarreo;
            acarreo = m_entero >= 60;
            minutos.Dsprintf("%02d", acarreo ? 0 : m_entero);
            break;
        }
        case 3:
            grados.Dsprintf("%.7f", Grads(es_latitud, valor));
            return;
        case 4:
            grados.Dsprintf("%.7f", valor);
            return;
        default:
            return;
    }
    grados.Dsprintf(es_latitud ? "%02d" : "%03d", g + acarreo);
}

void TPuntoGrados::A_Str_Coord(bool es_latitud, DString& texto, double valor, char letra, int modo) {
    if (modo < 0) modo = GeoHooks.Modo_Grados_Min_Seg;
    DString g, m, s;
    A_Str_Coord_GGMMSS(es_latitud, valor, g, m, s, modo);
    switch (modo) {
        case 0:
            texto << g << CharGrados() << letra;
            break;
        case 1:
            texto << g << CharGrados() << m << '\'' << letra;
            break;
        case 2:
            texto << g << CharGrados() << m << '\'' << s << '"' << letra;
            break;
        case 3:
            texto.Dsprintf("%sgr %c", g.c_str(), letra);
            break;
        case 4:
            texto.Dsprintf("%.7f", letra == 'S' || letra == 'W' ? -valor : valor);
            break;
    }
}

void TPuntoGrados::A_Str_IGC(DString& texto) const {
    auto partes = [](double v, int& grados, int& minutos, int& milesimas) {
        int total = TruncInt(std::fabs(v) * 60000 + 0.001);
        grados = total / 60000, minutos = total / 1000 % 60, milesimas = total % 1000;
    };
    int g, m, k, G, M, K;
    partes(y, g, m, k);
    partes(x, G, M, K);
    texto.Dsprintf("%02d%02d%03d%c%03d%02d%03d%c", g, m, k, NorteSur(), G, M, K, EsteOeste());
}

void TPuntoGrados::Graba(TFicheroZKV& fichero) const { fichero << x << y << double{alt}; }

void TPuntoGrados::Lee(TFicheroZKV& fichero) {
    double altura = 0;
    fichero >> x >> y >> altura;
    alt = static_cast<float>(altura);
}
