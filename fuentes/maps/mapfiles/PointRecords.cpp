// Calibration points in the program's own map files.
#include "maps/element/TPuntoUnion.h"
#include "maps/mapfiles/MapText.h"

namespace {

double NumberLine(TFicheroZKV& file) {
    DString line;
    file.get_linea(line);
    return line.atof();
}

}  // namespace

void TPuntoUnion::Lee_IMP(TFicheroZKV& file, bool withZone) {
    TPuntoUTM utm;
    // One number to a line, in this order. The zone has a line of its own only if `withZone` is
    // set, else it is set from an empty text.
    for (double* number : {&pixel.x, &pixel.y, &utm.x, &utm.y}) *number = NumberLine(file);
    DString zone;
    if (withZone) file.get_linea(zone);
    utm.zona = zone.c_str();
    coord = utm;
}

bool TPuntoUnion::Lee_IMP2(const DString& text, int system) {
    const std::vector<DString> fields = CommaFields(text);
    // The zone's field must be there in every system, though only UTM uses it; the writer puts "A"
    // for the others.
    if (fields.size() < 5) return false;
    pixel = {fields[0].atof(), fields[1].atof()};
    const vector2D place(fields[3].atof(), fields[4].atof());
    if (system == POINTS_Projected)
        projected = place;
    else if (system == POINTS_Utm)
        coord = TPuntoUTM(place.x, place.y, TZona(fields[2].c_str()));
    else
        coord = TPuntoGrados(place.x, place.y);
    // `atof` also accepts "nan" and "inf". One sum tests all four numbers, since neither can add
    // up to a finite value.
    return std::isfinite(pixel.x + pixel.y + place.x + place.y);
}

void TPuntoUnion::Grava_IMP2(DString& text, int system, int datum) const {
    vector2D place = projected;
    DString zone = "A";
    if (TPuntoUTM utm; system == POINTS_Utm) {
        if (coord.A_UTM(utm, datum)) zone = utm.zona.Str();
        place = utm;
    } else if (TPuntoGrados degrees; system != POINTS_Projected) {
        coord.A_Grados(degrees, datum);
        place = degrees;
    }
    // a point that was switched off must not count again
    const vector2D placed = usable ? pixel : vector2D();
    text.Dsprintf("%.8f,%.8f,%s,%.8f,%.8f", placed.x, placed.y, zone.c_str(), place.x, place.y);
}

void TPuntoUnion::Lee_IMP_Binario(TFicheroZKV& file, int system) {
    vector2D place;
    file >> pixel.x >> pixel.y >> place.x >> place.y;
    if (system != POINTS_Utm) {
        coord = TPuntoGrados(place.x, place.y);
        return;
    }
    int zone;
    file >> zone;
    // The binary record has only the zone's number, so the hemisphere comes from the sign of y:
    // above 0 gives 'T', anything else 'C'.
    coord = TPuntoUTM(place.x, place.y, TZona(zone, place.y > 0 ? 'T' : 'C'));
}

bool TPuntoUnion::Grava_IMP_Binario(TFicheroZKV& file, int system, int datum) const {
    TPuntoUTM utm;
    TPuntoGrados degrees;
    const bool converted = system == POINTS_Utm ? coord.A_UTM(utm, datum) : coord.A_Grados(degrees, datum);
    const vector2D placed = usable ? pixel : vector2D();
    file << placed.x << placed.y;
    if (system == POINTS_Utm)
        file << utm.x << utm.y << int(utm.zona.numero);
    else
        file << degrees.x << degrees.y;
    // The numbers are written even if the conversion fails, which keeps the record's length. The
    // failure counts only for a point that is `Correcto`.
    return converted || !Correcto();
}
