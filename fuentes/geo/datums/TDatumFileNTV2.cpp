#include "geo/datums/TDatumFileNTV2.h"

#include "files/TFicheroZKV.h"
#include "geo/math/Rounding.h"
#include "geo/positions/TPuntoGrados.h"

namespace {

constexpr int max_registros = 100;  // of a header; a big-endian file claims millions

// A header record: 8 characters of keyword, 8 bytes of value.
struct TRegistro {
    char clave[8], valor[8];

    bool Es(const char* c) const { return std::memcmp(clave, c, 8) == 0; }
    template <class T>
    T Numero() const {
        T v;
        std::memcpy(&v, valor, sizeof v);
        return v;
    }
    DString Texto() const {
        DString t(valor, 8);
        t.Saca_Espacios_AntesDespues();
        return t;
    }
};

}  // namespace

bool TDatumSubRejilla::Lee(TFicheroZKV& fichero, int registros) {
    int num_nodos = 0;
    for (int i = 0; i < registros; i++) {
        TRegistro r;
        if (!fichero.LeeTokenBin(&r, sizeof r)) return false;
        if (r.Es("SUB_NAME"))
            nombre = r.Texto();
        else if (r.Es("S_LAT   "))
            sur_ = r.Numero<double>();
        else if (r.Es("N_LAT   "))
            norte_ = r.Numero<double>();
        else if (r.Es("E_LONG  "))
            este_ = r.Numero<double>();
        else if (r.Es("W_LONG  "))
            oeste_ = r.Numero<double>();
        else if (r.Es("LAT_INC "))
            paso_lat_ = r.Numero<double>();
        else if (r.Es("LONG_INC"))
            paso_lon_ = r.Numero<double>();
        else if (r.Es("GS_COUNT"))
            num_nodos = r.Numero<int>();
    }
    if (num_nodos <= 0 || !(paso_lat_ > 0) || !(paso_lon_ > 0)) return false;
    filas_ = TruncInt((norte_ - sur_) / paso_lat_ + 1.1);
    columnas_ = TruncInt((oeste_ - este_) / paso_lon_ + 1.1);
    if (filas_ <= 0 || columnas_ <= 0 || int64_t{filas_} * columnas_ != num_nodos) return false;
    const long long bytes = static_cast<long long>(num_nodos) * static_cast<long long>(sizeof(Nodo));
    if (bytes > fichero.FileSize64() - fichero.PosActual64()) return false;
    nodos_.resize(static_cast<size_t>(num_nodos));
    return fichero.LeeTokenBin(nodos_.data(), bytes);
}

bool TDatumSubRejilla::Convert(double& x, double& y, bool adelante) const {
    const double r = (y - sur_) / paso_lat_, u = (x - este_) / paso_lon_;
    const int fila = TruncInt(r), columna = TruncInt(u);
    if (fila < 0 || columna < 0 || fila + 1 >= filas_ || columna + 1 >= columnas_) return false;
    const Nodo &se = GetPuntMalla(columna, fila), &so = GetPuntMalla(columna + 1, fila),
               &ne = GetPuntMalla(columna, fila + 1), &no = GetPuntMalla(columna + 1, fila + 1);
    const double fy = r - fila, fx = u - columna;
    auto medio = [=](float a, float b, float c, float d) {
        return (1 - fy) * ((1 - fx) * a + fx * b) + fy * ((1 - fx) * c + fx * d);
    };
    const double signo = adelante ? 1 : -1;
    x += signo * medio(se.lon, so.lon, ne.lon, no.lon);
    y += signo * medio(se.lat, so.lat, ne.lat, no.lat);
    return true;
}

bool TDatumFileNTV2::Lee(const TStringNomFitx& nombre, DString& error) {
    fichero_ = nombre;
    TFicheroZKV fichero;
    if (!fichero.Abre(fichero_, TFicheroZKV::MF_Lee | TFicheroZKV::MF_Binario)) {
        error = "Error opening ";
        error << fichero_.nom_fitx_ext();
        return false;
    }
    error_ = !Lee_Cabecera_General(fichero);
    if (error_) {
        error = "This is no NTv2 grid: ";
        error << fichero_.nom_fitx_ext();
    }
    return !error_;
}

bool TDatumFileNTV2::Lee_Cabecera_General(TFicheroZKV& fichero) {
    TRegistro r;
    if (!fichero.LeeTokenBin(&r, sizeof r) || !r.Es("NUM_OREC")) return false;
    const int n = r.Numero<int>();
    if (n < 2 || n > max_registros) return false;
    num_rejillas_ = 0;
    for (int i = 1; i < n; i++) {
        if (!fichero.LeeTokenBin(&r, sizeof r)) return false;
        if (r.Es("NUM_SREC"))
            num_registros_ = r.Numero<int>();
        else if (r.Es("NUM_FILE"))
            num_rejillas_ = r.Numero<int>();
        else if (r.Es("GS_TYPE "))
            tipo = r.Texto();
        else if (r.Es("SYSTEM_F"))
            sistema_de = r.Texto();
        else if (r.Es("SYSTEM_T"))
            sistema_a = r.Texto();
    }
    return num_rejillas_ > 0 && num_registros_ > 0 && num_registros_ <= max_registros;
}

void TDatumFileNTV2::LeeTodo() {
    if (error_) return;
    TFicheroZKV fichero;
    error_ = !fichero.Abre(fichero_, TFicheroZKV::MF_Lee | TFicheroZKV::MF_Binario) ||
             !Lee_Cabecera_General(fichero);
    for (int i = 0; i < num_rejillas_ && !error_; i++)
        error_ = !rejillas_.emplace_back().Lee(fichero, num_registros_);
    if (error_) rejillas_.clear();
}

const TDatumSubRejilla* TDatumFileNTV2::Busca_SubRejillaCoords(double x, double y) const {
    for (const TDatumSubRejilla& r : rejillas_)
        if (r.Contains(x, y)) return &r;
    return nullptr;
}

bool TDatumFileNTV2::Convert(double& lon, double& lat, bool adelante) const {
    std::call_once(leido_, [this] { const_cast<TDatumFileNTV2*>(this)->LeeTodo(); });
    double x = -lon * factor_, y = lat * factor_;
    const TDatumSubRejilla* rejilla = Busca_SubRejillaCoords(x, y);
    if (!rejilla || !rejilla->Convert(x, y, adelante)) return false;
    lon = x / -factor_, lat = y / factor_;
    return true;
}

bool TDatumFileNTV2::Convert(TPuntoGrados& punto, bool adelante) const {
    return Convert(punto.x, punto.y, adelante);
}
