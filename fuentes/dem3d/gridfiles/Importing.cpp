// Grids written as text, and header sets that lack their projection.
#include "base/TMonitorProc.h"
#include "base/TUnidades.h"
#include "dem3d/grid/Tdem.h"
#include "dem3d/gridfiles/GridText.h"
#include "dem3d/gridfiles/NumberStream.h"
#include "dem3d/gridfiles/PointList.h"
#include "formats/text/ElevationPoints.h"

using namespace gridtext;

namespace {

// Signs and points may stand before the first digit, so "-.5" counts; an empty line or a key such
// as "NCOLS" doesn't.
bool BeginsWithNumber(const DString& line) {
    const std::string_view text = line.View();
    const size_t first = text.find_first_not_of(" \t+-.");
    return first != text.npos && std::isdigit(uint8_t(text[first]));
}

// A projection alone isn't enough: one that is null or says it is empty, or a negative datum,
// makes the importer ask.
bool IsGiven(const TProyeccion* projection, const int* datum) {
    return projection && !projection->Es_NULL() && datum && *datum >= 0;
}

}  // namespace

// Whichever of the three kinds the file is, its size is read before the projection matters. If
// that is lacking, this returns true with `needsProjection` set and no heights. The caller then
// has to call again with `given` and `givenDatum`, which starts anew from the file.
bool Tdem::Importa_DEM(const TStringNomFitx& file, bool& needsProjection, DString& error,
                       const TProyeccion* given, const int* givenDatum, TMonitorProc* monitor) {
    if (IsElevationPoints(file)) {
        nombre = TStringNomFitx(file);
        Reset();
        PointList points(*this, monitor);
        if (!points.Measure(error)) return false;
        needsProjection = !IsGiven(given, givenDatum);
        if (needsProjection) return true;
        // The projection says metres from here on, while the heights are still in the unit of
        // `given`. TakeHeightsAs closes that gap, so it has to follow the reading.
        projection = *given, datum = *givenDatum;
        projection.UseMetresForAltitudes();
        return points.Read(error) && TakeHeightsAs(given->Offsets(), error);
    }
    if (!file.es_extension("HDR"))
        return Importa_DEM_TXT_Arcview(file, needsProjection, error, given, givenDatum, monitor);
    nombre = TStringNomFitx(file);
    Reset();
    noData = kHole;
    needsProjection = false;
    if (!Lee_HDR(error)) return false;
    // The message is dropped because a PRJ that is missing or not understood leads to the
    // question, not to a failure. Lee_PRJ also succeeds without a file when the plane looks like
    // degrees.
    if (DString ignored; !Lee_PRJ(ignored)) {
        needsProjection = !IsGiven(given, givenDatum);
        if (needsProjection) return true;
        projection = *given, datum = *givenDatum;
        projection.UseMetresForAltitudes();
        ReadAsOthersDo();
    }
    if (!Verifica_Headers(error)) return false;
    Lee_Extras();
    Calcula_Proyeccion();
    return Lee_Alturas(error, monitor) && (!given || TakeHeightsAs(given->Offsets(), error));
}

// They were read as metres, and are so from now on.
bool Tdem::TakeHeightsAs(const TOffsetsProyeccion& stated, DString& error) {
    // `unit` is the metres in one stated unit. `shift` is in stated units, as it is added first:
    // 100 feet with a shift of 10 become 110 * 0.3048 = 33.528 m.
    const double unit = Unidades.Convierte(1, MAG_Altitude, stated.zUnit, UNI_Metre),
                 shift = stated.offsets.z;
    if (unit == 1 && shift == 0) return true;
    // The heights are copied out before Crea_new_mem replaces the memory that they are in. Holes
    // arrive here as NaN and go back as kHole, so noData has to change with them.
    std::vector<float> heights(size_t(columns) * size_t(rows));
    for (int row = 0; row < rows; row++)
        ReadRow(row, 0, std::span(heights).subspan(size_t(row) * size_t(columns), size_t(columns)));
    bytesPerSample = sizeof(float);
    littleEndian_ = true;
    noData = kHole;
    if (!Crea_new_mem(error)) return false;
    std::ranges::transform(heights, reinterpret_cast<float*>(heights_.get()), [=](float height) {
        return std::isnan(height) ? float(kHole) : float((height + shift) * unit);
    });
    return true;
}

// ---- ASCII grids

bool Tdem::Importa_DEM_TXT_Arcview(const TStringNomFitx& name, bool& needsProjection, DString& error,
                                   const TProyeccion* given, const int* givenDatum, TMonitorProc* monitor) {
    nombre = TStringNomFitx(name);
    Reset();
    TFicheroZKV file;
    if (!file.Abre(nombre, kReadingText, &error) || !ReadAsciiHeader(file, error) || !Verifica_Headers(error))
        return false;
    needsProjection = !IsGiven(given, givenDatum);
    if (needsProjection) return true;
    projection = *given, datum = *givenDatum;
    projection.UseMetresForAltitudes();
    ReadAsOthersDo();
    Calcula_Proyeccion();
    if (ReadAsciiHeights(file, error, monitor) && TakeHeightsAs(given->Offsets(), error)) return true;
    // A grid that failed or was cancelled halfway doesn't keep the heights read so far.
    Tdem::CloseBits();
    return false;
}

bool Tdem::ReadAsciiHeader(TFicheroZKV& file, DString& error) {
    const char* const noGrid =
        PtrIdiomaDef->Relieves[21310];  // "This file seems not to be a TXT Arcview DEM"
    vector2D corner, inset(0, 0);
    cellWidth = cellHeight = 0;
    noData = kHole;
    // NODATA_VALUE ends the header wherever it stands, as what follows it is read as heights.
    // Without it, the header ends at the first line that begins with a number once both counts are
    // known, and the file goes back to that line's start.
    for (DString line, key, value; key != "NODATA_VALUE";) {
        const long long start = file.PosActual64();
        const bool read = file.get_linea_CR(line);
        if (read && columns > 0 && rows > 0 && BeginsWithNumber(line)) {  // the heights: no value is missing
            file.Posicionate64(start);
            break;
        }
        // A line is a key and one value: "NCOLS 10 20", a blank line and the end of the file all
        // fail.
        if (!read || !SplitKey(line, key, value) || value.strchrs(0, " \t") >= 0) return Fail(error, noGrid);
        const double number = Number(value.View());
        TakeInset(key, inset);
        if (key == "NCOLS")
            columns = TruncInt(number);
        else if (key == "NROWS")
            rows = TruncInt(number);
        else if (key == "XLLCORNER" || key == "XLLCENTER")
            corner.x = number;
        else if (key == "YLLCORNER" || key == "YLLCENTER")
            corner.y = number;
        else if (key == "CELLSIZE")
            cellWidth = cellHeight = number;
        else if (key == "XCELLSIZE" || key == "XDIM" || key == "DX")
            cellWidth = number;
        else if (key == "YCELLSIZE" || key == "YDIM" || key == "DY")
            cellHeight = number;
        else if (key == "NODATA_VALUE")
            noData = number;
        else if (key == "3DEM")
            return Fail(error,
                        PtrIdiomaDef->Relieves[21311]);  // "VarnoGPS cannot import this DEM format. (3DEM)"
        else
            return Fail(error, PtrIdiomaDef->Relieves[21312], line);  // "Unknown line: "
    }
    if (columns < 1 || rows < 1) return Fail(error, noGrid);
    // Keys come in any order, so the place is worked out after the last. They give the lower left,
    // and the first node is in the upper row: with YLLCORNER 1000, 5 rows and cells of 10, y is
    // 1000 + (0.5 + 4) * 10 = 1045.
    PlaceFirstNode(corner + vector2D(inset.x * cellWidth, (inset.y + rows - 1) * cellHeight));
    return true;
}

// In whole metres, until a number comes that these can't hold.
bool Tdem::ReadAsciiHeights(TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    // Each number but the last takes at least a digit and a blank, so 5 bytes hold 3 at most. A
    // header that promises more fails here, before memory is asked for.
    const long long mostNumbers = (file.FileSize64() - file.PosActual64() + 1) / 2;
    if (1LL * columns * rows > mostNumbers) return Short(error, nombre, int(mostNumbers / columns));
    bytesPerSample = sizeof(int16_t);
    littleEndian_ = true;
    if (!Crea_new_mem(error)) return false;

    NumberStream numbers(file);
    TMonitorProc::Start(monitor, rows);
    for (size_t index = 0, row = 0; row < size_t(rows); row++) {
        for (const size_t end = index + size_t(columns); index < end; index++) {
            double height;
            bool whole;
            if (!numbers.Next(height, whole)) return Short(error, nombre, int(row));
            // The first number with decimals or beyond 16 bits turns the `index` heights before it
            // into floats. BecomeFloats changes bytesPerSample, so this happens once, and the
            // number itself is stored as a float below.
            if (bytesPerSample == sizeof(int16_t) && !(whole && height >= INT16_MIN && height <= INT16_MAX) &&
                !BecomeFloats(index, false, error))
                return false;
            if (bytesPerSample == sizeof(float))
                reinterpret_cast<float*>(heights_.get())[index] = float(height);
            else
                reinterpret_cast<int16_t*>(heights_.get())[index] = int16_t(height);
        }
        if (monitor && !monitor->Incre()) return Cancelled(error);
    }
    return true;
}

// ---- Rimini: a sheet of the Swiss grid, from its southern row up, and then its corners

bool Tdem::Lee_DEM_Rimini(DString& error) {
    constexpr int kSheetColumns = 71, kSheetRows = 49;
    constexpr double kCellMetres = 250, kCornerUnit = 100;
    enum { X1 = 4, X2, Y2, Y1, Count };
    TFicheroZKV file;
    columns = kSheetColumns, rows = kSheetRows;
    bytesPerSample = sizeof(int16_t);
    littleEndian_ = true;
    if (!file.Abre(nombre, kReadingBytes, &error) || !Crea_new_mem(error)) return false;

    NumberStream numbers(file);
    double height, trailer[Count];
    bool whole;
    // Heights and trailer come from one stream. The first four numbers of the trailer are read
    // past, and the other four are the corners.
    for (int i = 0; i < rows * columns + Count; i++) {
        const bool isHeight = i < rows * columns;
        if (!numbers.Next(isHeight ? height : trailer[i - rows * columns], whole))
            return Tdem::CloseBits(), Short(error, nombre, i / columns);
        // The first number belongs to the last row: i = 0 goes to row 48, and i = 71 begins row
        // 47.
        if (isHeight) Set_Altura(i % columns, rows - 1 - i / columns, height);
    }
    projection.Set_Proyeccion(PROY_Swiss);
    datum = projection.Datum_Preferido();
    cellWidth = cellHeight = kCellMetres;
    // The smaller x and the larger y make the northwestern corner, whichever way round the two
    // corners were written. A trailer value of 6000 is 600000 m.
    PlaceFirstNode(vector2D(std::min(trailer[X1], trailer[X2]), std::max(trailer[Y1], trailer[Y2])) *
                   kCornerUnit);
    Calcula_Proyeccion();
    return Verifica_Headers(error);
}
