/*
 * Reads NTv2 grid files and shifts points by the values at the four nodes around them.
 * TDatumFileNTV2::Lee checks the general header and notes the system names; the first Convert
 * calls LeeTodo, which reads the header again and then the sub-grids. Convert turns degrees into
 * the grid's units, finds the rectangle that holds the point and lets it interpolate. After a read
 * error the list of sub-grids is empty, so each conversion returns false.
 */
#include "geo/datums/TDatumFileNTV2.h"

#include "files/TFicheroZKV.h"
#include "geo/math/Rounding.h"
#include "geo/positions/TPuntoGrados.h"

namespace {

constexpr int kMaxRecords = 100;  // of a header; a big-endian file claims millions

// A header record: 8 characters of keyword, 8 bytes of value.
struct Ntv2Record {
    char key[8], value[8];

    bool Is(const char* c) const { return std::memcmp(key, c, 8) == 0; }
    template <class T>
    T Number() const {
        T v;
        std::memcpy(&v, value, sizeof v);
        return v;
    }
    DString Text() const {
        DString t(value, 8);
        t.Saca_Espacios_AntesDespues();
        return t;
    }
};

}  // namespace

bool TDatumSubRejilla::Lee(TFicheroZKV& file, int records) {
    int numNodes = 0;
    for (int i = 0; i < records; i++) {
        Ntv2Record r;
        if (!file.LeeTokenBin(&r, sizeof r)) return false;
        if (r.Is("SUB_NAME"))
            nombre = r.Text();
        else if (r.Is("S_LAT   "))
            south_ = r.Number<double>();
        else if (r.Is("N_LAT   "))
            north_ = r.Number<double>();
        else if (r.Is("E_LONG  "))
            east_ = r.Number<double>();
        else if (r.Is("W_LONG  "))
            west_ = r.Number<double>();
        else if (r.Is("LAT_INC "))
            latStep_ = r.Number<double>();
        else if (r.Is("LONG_INC"))
            lonStep_ = r.Number<double>();
        else if (r.Is("GS_COUNT"))
            numNodes = r.Number<int>();
    }
    // Written as !(x > 0), the test refuses NaN as well as zero, by which the next lines would
    // divide.
    if (numNodes <= 0 || !(latStep_ > 0) || !(lonStep_ > 0)) return false;
    // There is one node more than steps, and the extra 0.1 absorbs rounding: 3600 / 300 + 1.1 =
    // 13.1 gives 13 rows, as does 11.99999 + 1.1.
    rows_ = TruncInt((north_ - south_) / latStep_ + 1.1);
    columns_ = TruncInt((west_ - east_) / lonStep_ + 1.1);
    if (rows_ <= 0 || columns_ <= 0 || int64_t{rows_} * columns_ != numNodes) return false;
    const long long bytes = static_cast<long long>(numNodes) * static_cast<long long>(sizeof(Nodo));
    // A false node count must not make resize ask for more memory than the file could fill.
    if (bytes > file.FileSize64() - file.PosActual64()) return false;
    nodes_.resize(static_cast<size_t>(numNodes));
    return file.LeeTokenBin(nodes_.data(), bytes);
}

bool TDatumSubRejilla::Convert(double& x, double& y, bool forward) const {
    const double r = (y - south_) / latStep_, u = (x - east_) / lonStep_;
    const int row = TruncInt(r), column = TruncInt(u);
    // The cell needs a next row and column: of 13 rows, row 11 is the last that has one to its
    // north.
    if (row < 0 || column < 0 || row + 1 >= rows_ || column + 1 >= columns_) return false;
    const Nodo &se = GetPuntMalla(column, row), &so = GetPuntMalla(column + 1, row),
               &ne = GetPuntMalla(column, row + 1), &no = GetPuntMalla(column + 1, row + 1);
    const double fy = r - row, fx = u - column;
    auto middle = [=](float a, float b, float c, float d) {
        // fy blends the southern pair with the northern, fx east with west; a point halfway in
        // both takes a quarter of each node.
        return (1 - fy) * ((1 - fx) * a + fx * b) + fy * ((1 - fx) * c + fx * d);
    };
    const double sign = forward ? 1 : -1;
    x += sign * middle(se.lon, so.lon, ne.lon, no.lon);
    y += sign * middle(se.lat, so.lat, ne.lat, no.lat);
    return true;
}

bool TDatumFileNTV2::Lee(const TStringNomFitx& name, DString& error) {
    file_ = name;
    TFicheroZKV file;
    if (!file.Abre(file_, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary)) {
        error = "Error opening ";
        error << file_.nom_fitx_ext();
        return false;
    }
    error_ = !Lee_Cabecera_General(file);
    if (error_) {
        error = "This is no NTv2 grid: ";
        error << file_.nom_fitx_ext();
    }
    return !error_;
}

bool TDatumFileNTV2::Lee_Cabecera_General(TFicheroZKV& file) {
    Ntv2Record r;
    if (!file.LeeTokenBin(&r, sizeof r) || !r.Is("NUM_OREC")) return false;
    // The count includes the record just read, so the loop starts at 1.
    const int n = r.Number<int>();
    if (n < 2 || n > kMaxRecords) return false;
    numGrids_ = 0;
    for (int i = 1; i < n; i++) {
        if (!file.LeeTokenBin(&r, sizeof r)) return false;
        if (r.Is("NUM_SREC"))
            numRecords_ = r.Number<int>();
        else if (r.Is("NUM_FILE"))
            numGrids_ = r.Number<int>();
        else if (r.Is("GS_TYPE "))
            tipo = r.Text();
        else if (r.Is("SYSTEM_F"))
            fromSystem = r.Text();
        else if (r.Is("SYSTEM_T"))
            toSystem = r.Text();
    }
    return numGrids_ > 0 && numRecords_ > 0 && numRecords_ <= kMaxRecords;
}

void TDatumFileNTV2::LeeTodo() {
    if (error_) return;
    TFicheroZKV file;
    // The header is read again to bring the new file object to the first sub-grid.
    error_ = !file.Abre(file_, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary) || !Lee_Cabecera_General(file);
    for (int i = 0; i < numGrids_ && !error_; i++) error_ = !grids_.emplace_back().Lee(file, numRecords_);
    if (error_) grids_.clear();
}

const TDatumSubRejilla* TDatumFileNTV2::Busca_SubRejillaCoords(double x, double y) const {
    for (const TDatumSubRejilla& r : grids_)
        if (r.Contains(x, y)) return &r;
    return nullptr;
}

bool TDatumFileNTV2::Convert(double& lon, double& lat, bool forward) const {
    // Threads that arrive together wait here until one has read the grids; after that they only
    // read them.
    std::call_once(read_, [this] { const_cast<TDatumFileNTV2*>(this)->LeeTodo(); });
    // Longitude changes sign, as the grid counts it to the west: lon -3 becomes x = 10800.
    double x = -lon * factor_, y = lat * factor_;
    const TDatumSubRejilla* grid = Busca_SubRejillaCoords(x, y);
    // lon and lat change only on success, so a caller may try another way with them.
    if (!grid || !grid->Convert(x, y, forward)) return false;
    lon = x / -factor_, lat = y / factor_;
    return true;
}

bool TDatumFileNTV2::Convert(TPuntoGrados& point, bool forward) const {
    return Convert(point.x, point.y, forward);
}
