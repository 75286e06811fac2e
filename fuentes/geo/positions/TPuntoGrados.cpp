#include "geo/positions/TPuntoGrados.h"

#include "base/DString.h"
#include "base/TCodePageHelper.h"
#include "files/TFicheroZKV.h"
#include "geo/GeoHooks.h"
#include "geo/math/Rounding.h"

// The angle texts that the program writes. Reading them is in AngleParser.cpp.

namespace {

double Grads(bool isLatitude, double degrees) {
    return (isLatitude ? degrees : degrees - grados_latitud_paris) * 100 / 90;
}

}  // namespace

int TPuntoGrados::GradosY() const { return std::abs(TruncInt(y)); }
int TPuntoGrados::GradosX() const { return std::abs(TruncInt(x)); }
double TPuntoGrados::MinutosY_fl() const { return std::fabs(y) * 60 - GradosY() * 60.0; }
double TPuntoGrados::MinutosX_fl() const { return std::fabs(x) * 60 - GradosX() * 60.0; }

bool TPuntoGrados::Verifica_NoAberrante() const { return !(std::fabs(x) > 200 || std::fabs(y) > 92); }

const char* TPuntoGrados::CharGrados() {
    const char* sign = pCharGrados;
    if (!sign) pCharGrados = sign = DUString::default_codepage == 65001 ? "\xC2\xBA" : "\xBA";
    return sign;
}

void TPuntoGrados::A_Str(DString& texto, bool tab, int modo) const {
    DString lon;
    A_Str_Y(texto, modo);
    A_Str_X(lon, modo);
    texto << (tab ? '\t' : ' ') << lon;
}

void TPuntoGrados::A_Str_Y(DString& texto, int modo) const {
    texto = "";
    A_Str_Coord(true, texto, std::fabs(y), NorteSur(), modo);
}

void TPuntoGrados::A_Str_X(DString& texto, int modo) const {
    texto = "";
    A_Str_Coord(false, texto, std::fabs(x), EsteOeste(), modo);
}

void TPuntoGrados::A_Str_Y_GGMMSS(DString& degrees, DString& minutos, DString& segundos) const {
    A_Str_Coord_GGMMSS(true, std::fabs(y), degrees, minutos, segundos);
}

void TPuntoGrados::A_Str_X_GGMMSS(DString& degrees, DString& minutos, DString& segundos) const {
    A_Str_Coord_GGMMSS(false, std::fabs(x), degrees, minutos, segundos);
}

void TPuntoGrados::A_Str2Format(DString& texto, double valor, int decimals, int limit, int& carry) {
    int p = 1;
    for (int i = 0; i < decimals; i++) p *= 10;
    int whole = TruncInt(valor);
    double fraction = (valor - whole) * p + 0.5;
    carry = 0;
    if (!(fraction < p)) {
        fraction = 0;
        carry = ++whole == limit;
        if (carry) whole = 0;
    }
    texto.Dsprintf("%02d.%0*d", whole, decimals, TruncInt(fraction));
}

void TPuntoGrados::A_Str_Coord_GGMMSS(bool isLatitude, double valor, DString& degrees, DString& minutos,
                                      DString& segundos, int modo) {
    degrees = minutos = segundos = "";
    if (modo < 0) modo = GeoHooks.Modo_Grados_Min_Seg;
    int g = TruncInt(valor), carry = 0;
    double m = (valor - g) * 60;
    switch (modo) {
        case 0:
            degrees.Dsprintf("%0.6f", valor);
            return;
        case 1:
            A_Str2Format(minutos, m, 3, 60, carry);
            break;
        case 2: {
            int wholeMinutes = TruncInt(m);
            A_Str2Format(segundos, (m - wholeMinutes) * 60, 1, 60, carry);
            wholeMinutes += carry;
            carry = wholeMinutes >= 60;
            minutos.Dsprintf("%02d", carry ? 0 : wholeMinutes);
            break;
        }
        case 3:
            degrees.Dsprintf("%.7f", Grads(isLatitude, valor));
            return;
        case 4:
            degrees.Dsprintf("%.7f", valor);
            return;
        default:
            return;
    }
    degrees.Dsprintf(isLatitude ? "%02d" : "%03d", g + carry);
}

void TPuntoGrados::A_Str_Coord(bool isLatitude, DString& texto, double valor, char letter, int modo) {
    if (modo < 0) modo = GeoHooks.Modo_Grados_Min_Seg;
    DString g, m, s;
    A_Str_Coord_GGMMSS(isLatitude, valor, g, m, s, modo);
    switch (modo) {
        case 0:
            texto << g << CharGrados() << letter;
            break;
        case 1:
            texto << g << CharGrados() << m << '\'' << letter;
            break;
        case 2:
            texto << g << CharGrados() << m << '\'' << s << '"' << letter;
            break;
        case 3:
            texto.Dsprintf("%sgr %c", g.c_str(), letter);
            break;
        case 4:
            texto.Dsprintf("%.7f", letter == 'S' || letter == 'W' ? -valor : valor);
            break;
    }
}

void TPuntoGrados::A_Str_IGC(DString& texto) const {
    auto parts = [](double v, int& degrees, int& minutos, int& thousandths) {
        int total = TruncInt(std::fabs(v) * 60000 + 0.001);
        degrees = total / 60000, minutos = total / 1000 % 60, thousandths = total % 1000;
    };
    int g, m, k, G, M, K;
    parts(y, g, m, k);
    parts(x, G, M, K);
    texto.Dsprintf("%02d%02d%03d%c%03d%02d%03d%c", g, m, k, NorteSur(), G, M, K, EsteOeste());
}

void TPuntoGrados::Graba(TFicheroZKV& fichero) const { fichero << x << y << double{alt}; }

void TPuntoGrados::Lee(TFicheroZKV& fichero) {
    double altura = 0;
    fichero >> x >> y >> altura;
    alt = static_cast<float>(altura);
}
