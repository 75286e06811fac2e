// GML collections of lines and polygons in degrees.
#include "files/markup/TGestorXML.h"
#include "formats/RecordText.h"
#include "formats/TrackPoints.h"
#include "formats/zones/ZoneFiles.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

// Tuples are parted by white space and their numbers by a comma, longitude first: "2.15,41.38"
// lies at 41.38 north. A tuple that can't be placed is dropped and the others stay.
void AddVertices(const DString& coordinates, std::vector<TPuntoCoord>& vertices) {
    const DatumShift shift(kWgs84, kInternalDatum);
    const TPalabrasStr tuples(coordinates, " \t\r\n");
    for (int i = 0; i < tuples.Numero; i++) {
        std::string_view numbers[2];
        TPuntoCoord vertex;
        if (SplitFields(tuples[i], ',', numbers) == 2 && !numbers[0].empty() &&
            ImportPosition(shift, ParseReal(numbers[0]), ParseReal(numbers[1]), vertex) && vertex.Rellenado())
            vertices.push_back(vertex);
    }
}

// Joins the coordinates of the item's geometry properties into one feature. A single polygon
// property makes the whole a polygon, whatever the order of the properties.
void AddFeature(const TItemXML& item, TCjtoPolilineasCoords& features) {
    std::vector<TPuntoCoord> vertices;
    ETipoPolil kind = POLIL__LINEA;
    const char* name = "";
    for (int i = 0; i < item.Numero(); i++) {
        const TItemXML& property = item[i];
        // "N/A" counts as no name, which leaves the name empty.
        if (property.Nombre == "rtn1" && property.Value != "N/A") name = property.Value;
        if (property.Nombre == "gml:multiPolygonProperty")
            kind = POLIL__POLIGONO;
        else if (property.Nombre != "gml:multiLineStringProperty")
            continue;
        if (const TItemXML* coordinates = property.Busca_Item("gml:coordinates"))
            AddVertices(coordinates->Value, vertices);
    }
    // Checked before NewFeature, so that an item without usable coordinates leaves no empty
    // feature in the set.
    if (vertices.empty()) return;
    TPolilineaCoords& feature = features.NewFeature();
    feature.tipo = kind;
    feature.nombre = name;
    feature.SetVertices(vertices);
}

}  // namespace

bool Lee_GML(TCjtoPolilineasCoords& features, ZoneHeader& header, const TStringNomFitx& file, DString& error,
             bool headerOnly, TMonitorProc* monitor) {
    if (headerOnly) return true;
    TItemXML root("ResultCollection");
    if (!TGestorXML().Lee(file, root, error, monitor)) return false;
    // Only members with exactly one child are taken, as that child is the item with the
    // properties.
    for (int i = 0; i < root.Numero(); i++)
        if (root[i].Nombre == "gml:featureMember" && root[i].Numero() == 1) AddFeature(root[i][0], features);
    features.Crea_Rects(monitor);
    header.projection = PROY_LatLon;
    // Counts the whole set, so features that it held before the call also make this succeed.
    if (features.Numero() > 0) return true;
    error = DString("Polylines not found in file ") << file;
    return false;
}
