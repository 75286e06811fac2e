#include <algorithm>
#include <optional>
#include <vector>

#include "base/DString.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/GeoHooks.h"
#include "geo/math/Rounding.h"
#include "geo/positions/TPuntoGrados.h"

// Reads the angle texts that people type and paste, and those of IGC and APRS files.

namespace {

// Every way to write the signs, in UTF-8 and in the 8-bit page, becomes 0xB0, ' or ".
DString Signos_Simples(const char* texto) {
    DString t(texto);
    static constexpr const char* formas[][2] = {
        {"\xC2\xBA", "\xB0"},   {"\xC2\xB0", "\xB0"}, {"\xE2\x80\xB2", "'"},
        {"\xE2\x80\xB3", "\""}, {"\xC2\xB4", "'"},    {"\xBA", "\xB0"},
        {"\xB4", "'"},          {"`", "'"},           {"''", "\""},
    };
    for (auto& [forma, signo] : formas) t.Sustituye(forma, signo);
    return t;
}

double GradosMinSeg(const char* grados, double minutos, double segundos, bool coma) {
    double g = Datof(grados, coma), entero = TruncInt(std::fabs(g));
    return std::copysign(entero + minutos / 60 + segundos / 3600, g);
}

// A number of a free text and what stands behind it: 0 degrees, 1 minutes, 2 seconds.
struct Numero {
    double valor;
    std::optional<int> unidad;
};

// One coordinate without its sign. A number that has no unit is the next smaller one after
// the number before it, degrees at first.
std::optional<double> Suma(const std::vector<Numero>& numeros) {
    double suma = 0;
    int siguiente = 0;
    for (const Numero& n : numeros) {
        int unidad = n.unidad.value_or(siguiente);
        if (unidad > 2 || unidad < siguiente || (siguiente == 0 && unidad > 0)) return std::nullopt;
        suma += std::fabs(n.valor) / (unidad == 0 ? 1 : unidad == 1 ? 60 : 3600);
        siguiente = unidad + 1;
    }
    return numeros.empty() ? std::nullopt : std::optional(suma);
}

bool Es_Letra(char c) {
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') ||
           (static_cast<unsigned char>(c) >= 0x80 && c != '\xB0');
}

}  // namespace

bool Verifica_Valor60(double valor, DString& error) {
    if (valor >= 0 && valor <= 60) return true;
    error = PtrIdiomaDef->DudazUZI[115];  // "Minutes and seconds must lie between 0 and 60"
    return false;
}

int StrTokenType(char c) {
    if (Disdigit(c) || c == ',' || c == '.') return 1;
    return c && std::strchr("NSEWnsew", c) ? 2 : 3;
}

bool TPuntoGrados::Lee_X_Y(const char* a, const char* b, DString& error) {
    for (const char* texto : {a, b}) {
        bool es_latitud;
        double valor;
        if (!Lee_Coord(texto, es_latitud, valor, error)) return false;
        (es_latitud ? y : x) = valor;
    }
    return true;
}

bool TPuntoGrados::Lee_Coord(const char* texto, bool& es_latitud, double& valor, DString& error) {
    DString t = Signos_Simples(texto);
    t.Saca_Espacios_AntesDespues();
    for (int i = 0; t[i]; i++)
        if (t[i] >= 'a' && t[i] <= 'z') t[i] &= ~0x20;
    if (t.strchrs(0, "WENS") < 0) {
        error = "NO quadrant leter found: (N,S,E,W)";
        return false;
    }
    if (t.strchrs(0, "0123456789") < 0) {
        error = "No number found in the coordinate";
        return false;
    }
    bool latitud = t.strchrs(0, "NS") >= 0, negativo = t.strchrs(0, "SW") >= 0, grads = t.strstr("GR") >= 0;
    double v;
    if (grads) {
        if (!Lee_GGMMSS(latitud, v, texto, "", "", negativo ? -1 : 1, error, false)) return false;
    } else {
        for (char letra : {'W', 'E', 'N', 'S'}) t.Elimina_Caracter(letra);
        if (t.strchr('\'') < 0) {
            t.Elimina_Caracter('\xB0');
            v = Datof(t);
        } else {
            TPalabrasStr p(t, " \xB0'\t\"", 3);
            v = Datof(p[0]) + Datof(p[1]) / 60 + Datof(p[2]) / 3600;
        }
        if (negativo) v = -v;
    }
    es_latitud = latitud;
    valor = v;
    return true;
}

bool TPuntoGrados::Lee_GGMMSS(bool es_latitud, double& valor, const char* grados, const char* minutos,
                              const char* segundos, double signo, DString& error, bool coma) {
    double v;
    switch (GeoHooks.Modo_Grados_Min_Seg) {
        case 1: {
            double m = Datof(minutos, coma);
            if (!Verifica_Valor60(m, error)) return false;
            v = GradosMinSeg(grados, m, 0, coma);
            break;
        }
        case 2: {
            double m = TruncInt(Datof(minutos, coma)), s = Datof(segundos, coma);
            if (!Verifica_Valor60(m, error) || !Verifica_Valor60(s, error)) return false;
            v = GradosMinSeg(grados, m, s, coma);
            break;
        }
        case 3:
            v = Datof(grados, coma) * 0.9 + (es_latitud ? 0 : grados_latitud_paris);
            break;
        default:
            v = Datof(grados, coma);
    }
    valor = signo < 0 ? -v : v;
    return true;
}

bool TPuntoGrados::Lee_X_Y_GGMMSS(const char* lon_grados, const char* lon_minutos, const char* lon_segundos,
                                  double lon_signo, const char* lat_grados, const char* lat_minutos,
                                  const char* lat_segundos, double lat_signo, DString& error) {
    double lon, lat;
    if (!Lee_GGMMSS(false, lon, lon_grados, lon_minutos, lon_segundos, lon_signo, error, false) ||
        !Lee_GGMMSS(true, lat, lat_grados, lat_minutos, lat_segundos, lat_signo, error, false))
        return false;
    x = lon, y = lat;
    return true;
}

bool TPuntoGrados::Lee_IGC(const char* texto, DString&) {
    DString t(texto);
    if (t.strlen() < 17) return false;
    auto lee = [&t](int pos, int cifras, char positiva) {
        double v = t.Mid(pos, cifras).atoi() + t.Mid(pos + cifras, 5).atoi() / 60000.0;
        return t[pos + cifras + 5] == positiva ? v : -v;
    };
    y = lee(0, 2, 'N');
    x = lee(8, 3, 'E');
    return true;
}

bool TPuntoGrados::Lee_X_Y_APRS(const char* texto) {
    DString t(texto);
    TPalabrasStr mitades(t, ",", 2);
    if (mitades.Numero != 2) return false;
    DString lon(mitades[0]), lat(mitades[1]);
    auto acaba_en = [](DString& s, char a, char b) {
        char c = s.Ultimo_Caracter();
        return c == a || c == b;
    };
    if (acaba_en(lon, 'N', 'S') && acaba_en(lat, 'E', 'W')) std::swap(lon, lat);
    if (!acaba_en(lon, 'E', 'W') || !acaba_en(lat, 'N', 'S')) return false;
    auto lee = [](DString& s, char negativa, double& v) {
        bool negativo = s.Ultimo_Caracter() == negativa;
        TPalabrasStr p(s, ".", 3);
        v = DString(p[0]).atoi() + DString(p[1]).atoi() / 60.0 + DString(p[2]).atoi() / 3600.0;
        if (negativo) v = -v;
        return p.Numero == 3;
    };
    double vx, vy;
    if (!lee(lon, 'W', vx) || !lee(lat, 'S', vy)) return false;
    x = vx, y = vy;
    return true;
}

// Forms that people paste: 41.5N 2.1E, N41.5 E2.1, 41°23'45"N 2°10'5"E, 41 23 45 N 2 10 5 E,
// and two plain numbers, latitude first: 41.5, 2.1.
bool TPuntoGrados::LeeEx(const DString& texto, DString&) {
    const DString t = Signos_Simples(texto);
    std::vector<Numero> grupos[3];  // the numbers of each coordinate, then what follows them
    char letras[2] = {};
    int grupo = 0, num_letras = 0;
    bool palabras = false, tras_numero = false;

    for (int i = 0, n = t.strlen(); i < n;) {
        const int desde = i;
        const char c = t[i++];
        auto& numeros = grupos[std::min(grupo, 2)];
        if (StrTokenType(c) == 1) {
            while (i < n && StrTokenType(t[i]) == 1) i++;
            const DString cifras = t.SubString(desde, i);
            bool punto = cifras.strchr('.') >= 0;  // then commas separate: "41.5,2.1"
            TPalabrasStr partes(cifras, punto ? "," : " ");
            for (int k = 0; k < partes.Numero; k++) {
                const char* p = partes[k];
                while (*p == ',') p++;
                if (!std::strpbrk(p, "0123456789")) continue;
                double v = Datof(p, true);
                numeros.push_back({k == 0 && desde > 0 && t[desde - 1] == '-' ? -v : v, {}});
                tras_numero = true;
            }
        } else if (Es_Letra(c)) {
            while (i < n && Es_Letra(t[i])) i++;
            if (i > desde + 1 || StrTokenType(c) != 2) {
                palabras = true;
                continue;
            }
            if (tras_numero) grupo++;
            tras_numero = false;
            if (num_letras < 2) letras[num_letras++] = static_cast<char>(c & ~0x20);
        } else if ((c == '\xB0' || c == '\'' || c == '"') && !numeros.empty() && !numeros.back().unidad) {
            numeros.back().unidad = c == '\xB0' ? 0 : c == '\'' ? 1 : 2;
        }
    }

    double lat, lon;
    if (num_letras == 2) {
        auto a = Suma(grupos[0]), b = Suma(grupos[1]);
        bool a_lat = letras[0] == 'N' || letras[0] == 'S', b_lat = letras[1] == 'N' || letras[1] == 'S';
        if (!a || !b || a_lat == b_lat) return false;
        if (letras[0] == 'S' || letras[0] == 'W') a = -*a;
        if (letras[1] == 'S' || letras[1] == 'W') b = -*b;
        lat = a_lat ? *a : *b, lon = a_lat ? *b : *a;
    } else {
        const auto& g = grupos[0];
        if (num_letras || palabras || g.size() != 2 || g[0].unidad.value_or(0) || g[1].unidad.value_or(0))
            return false;
        lat = g[0].valor, lon = g[1].valor;
    }
    if (!TPuntoGrados(lon, lat).Verifica_NoAberrante()) return false;
    x = lon, y = lat;
    return true;
}
