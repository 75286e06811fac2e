// The small files beside an image that calibrate it: world files, projection files, APRS corners.
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/filetypes/FileTypes.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/plane/ControlPoints.h"
#include "geo/plane/TRectIGd.h"
#include "geo/projections/WellKnownText.h"
#include "geo/projections/kinds/Mercator.h"
#include "maps/element/TMapa.h"
#include "maps/mapfiles/ImageMapFile.h"
#include "maps/mapfiles/MapText.h"

namespace {

// In the order of the search.
struct WorldFileKind {
    const char *extension, *imageExtension;
};
constexpr WorldFileKind kWorldFiles[] = {{"sdw", "sid"}, {"TFW", "tif"}, {"TIFW", "tif"},
                                         {"JGW", "jpg"}, {"BPW", "BMP"}, {"JPGW", "jpg"},
                                         {"rsw", "rs"},  {"pgw", "png"}, {"wld", "tif"}};

bool IsWorldFileOf(const WorldFileKind& kind, const TStringNomFitx& picture) {
    const bool ofAny = std::string_view(kind.extension) == "wld";
    return std::ranges::any_of(kWorldFiles, [&](const WorldFileKind& other) {
        return (ofAny || other.extension == kind.extension) && picture.es_extension(other.imageExtension);
    });
}

// World files tell where the first pixel's centre lies; the program counts from its corner.
constexpr double kPixelCentre = 0.5;

TStringNomFitx SideFileName(const TStringNomFitx& file, const char* extension) {
    TStringNomFitx name = file;
    if (!FindSideFile(file, extension, name)) name.Cambia_Ext(extension);
    return name;
}

// By the numbers alone.
bool IsInDegrees(TMapa& map) {
    constexpr double kEast = 360, kNorth = 90, kLargestPixel = 5;
    TRectIGd all;
    map.Get_Extension_Proy(all);
    const double pixel = std::abs(all.right - all.left) / std::max(map.imageWidth, 1);
    return pixel <= kLargestPixel && std::min(all.left, all.right) >= -kEast / 2 - pixel &&
           std::max(all.left, all.right) <= kEast + pixel &&
           std::min(all.top, all.bottom) >= -kNorth - pixel &&
           std::max(all.top, all.bottom) <= kNorth + pixel;
}

// The image itself, when the user chose its world file.
TStringNomFitx ImageOf(const TStringNomFitx& chosen) {
    for (const WorldFileKind& kind : kWorldFiles)
        if (chosen.es_extension(kind.extension)) return SideFileName(chosen, kind.imageExtension);
    return chosen;
}

// Exact at the corners, and within them as far as the image is no chart of an ocean.
bool FitAsTold(const TMapa& map, const TProyeccion& projection, int datum, TMatriz3& fromPixels) {
    std::vector<vector2D> pixels, places;
    for (const vector2D& corner : {vector2D(0, 0), vector2D(map.imageWidth, 0), vector2D(0, map.imageHeight),
                                   vector2D(map.imageWidth, map.imageHeight)}) {
        TPuntoCoord place;
        vector2D told;
        if (!map.bitmap_a_Coord(corner, place, datum) || !projection.Coords_a_Proyeccion(place, told, datum))
            return false;
        pixels.push_back(corner);
        places.emplace_back(told.x, NorthingToUsual(told.y, projection, datum));
    }
    return Crea_Matriz_Transf(int(pixels.size()), pixels.data(), places.data(), MT_Turning, fromPixels);
}

}  // namespace

bool TMapa::Lee_Mapa_Prj(const TStringNomFitx& beside, DString& error) {
    TStringNomFitx usual = "default.prj", found;
    usual.Set_Path_del_Fitx(beside);
    const auto read = [&] {
        TProyeccion stated;
        int statedDatum = datum;
        if (!stated.Lee_PRJ(found, error, statedDatum)) return false;
        projection = stated;
        datum = statedDatum;
        return true;
    };
    const bool known =
        (FindSideFile(beside, "prj", found) && read()) || (FindInAnyCase(usual, found) && read());
    error = "";
    if (known) return true;
    if (TFitxUtils::Verifica_Existencia_Archivo(beside))
        // "The map's projection isn't known to..."
        error << PtrIdiomaDef->Mapas[76] << kForTheProgram << beside;
    else
        error.Dsprintf(PtrIdiomaDef->DudazUZI[50], beside.c_str());  // "File not found: %s"
    return false;
}

bool TMapa::Lee_Calibracion_TFW(const TStringNomFitx& name, DString& error, int width, int height) {
    TFicheroZKV file;
    if (!file.Abre(name, kReadText, &error)) return false;
    file.Lee_BOM();
    double n[6];
    for (double& number : n) {
        DString line;
        file.get_linea(line);
        number = line.atof(true);
    }
    const auto& [a, d, b, e, x, y] = n;
    Crea_Puntos_De_Matrix(a, d, b, e, x - (a + b) * kPixelCentre, y - (d + e) * kPixelCentre, width, height);
    imageWidth = imageHeight = -1;
    if (DString ignored; Lee_Mapa_Prj(name, ignored)) FromUsualMercator(*this);
    return true;
}

bool TMapa::Lee_Calibracion_APRS(const TStringNomFitx& name, DString& error) {
    TFicheroZKV file;
    if (!file.Abre(name, kReadText, &error)) return false;
    TPuntoGrados corners[2];
    for (TPuntoGrados& corner : corners) {
        DString line;
        file.get_linea(line);
        if (!corner.Lee_X_Y_APRS(line)) return false;
    }
    imageFile = SideFileName(name, "GIF");
    TDibIGformat picture;
    if (!picture.Lee(imageFile, error)) return false;

    imageWidth = picture.Width(), imageHeight = std::abs(picture.Height());
    points.Vacia();
    points.At(0).pixel = {0, 0}, points[0].coord = corners[0];
    points.At(1).pixel = vector2D(imageWidth, imageHeight), points[1].coord = corners[1];
    fitMode = MT_Turning;
    projectedPoints = false;
    return true;
}

bool TMapa::Busca_Calibraciones(const TStringNomFitx& chosen, DString& error) {
    const TStringNomFitx picture = ImageOf(chosen);
    int width, height, depth;
    if (!TDibIGformat::Lee_Cabecera_File(picture, width, height, depth)) width = height = -1;

    TStringNomFitx side;
    for (const bool own : {true, false})  // another picture's of that name may have other pixels
        for (const WorldFileKind& world : kWorldFiles) {
            if (IsWorldFileOf(world, picture) != own || !FindSideFile(picture, world.extension, side) ||
                !Lee_Calibracion_TFW(side, error, width, height))
                continue;
            imageFile = picture;
            return true;
        }
    if (FindSideFile(picture, "INF", side) && Lee_Calibracion_APRS(side, error)) return true;
    error = "";
    if (bool projectionKnown = true;
        PlugInFormats.EsFicheroMapa(picture) && Lee_Chart_PlugIn(picture, error, projectionKnown))
        return true;
    // "This TIFF doesn't tell where its map lies....": it sends people to the import, which asks here.
    if (!error.strlen() || error == PtrIdiomaDef->Mapas[21107])
        error = PtrIdiomaDef->Mapas[56];  // "No calibration was found for the image"
    return false;
}

void FromUsualMercator(TMapa& map) {
    for (TPuntoUnion& point : map.points)
        point.projected.y = NorthingFromUsual(point.projected.y, map.projection, map.datum);
}

void ToUsualMercator(TMapa& map) {
    for (TPuntoUnion& point : map.points)
        point.projected.y = NorthingToUsual(point.projected.y, map.projection, map.datum);
}

bool HasWorldFile(const TStringNomFitx& picture) {
    return std::ranges::any_of(kWorldFiles, [&](const WorldFileKind& kind) {
        if (!IsWorldFileOf(kind, picture)) return false;
        for (DString extension = kind.extension; const bool small : {true, false}) {
            small ? extension.A_Minusculas() : extension.A_Mayusculas();
            TStringNomFitx side = picture;
            side.Cambia_Ext(extension);
            if (TFitxUtils::Verifica_Existencia_Archivo(side)) return true;
        }
        return false;
    });
}

bool PlaceByWorldFile(TMapa& map, const TStringNomFitx& picture, DString& error) {
    constexpr int kWgs84 = 0;
    map.projection = {};
    if (!map.Busca_Calibraciones(picture, error)) return false;
    if (int depth; map.imageWidth < 0)
        TDibIGformat::Lee_Cabecera_File(picture, map.imageWidth, map.imageHeight, depth);
    map.imageHeight = std::abs(map.imageHeight);
    if (map.projection.Es_NULL()) {
        map.Crea_Matriz();
        if (!IsInDegrees(map)) return map.Lee_Mapa_Prj(picture, error);
        map.projection.Set_Proyeccion(PROY_LatLon);
        map.projection.SetUnidadMetros(false);
        map.datum = kWgs84;
    }
    map.nombre = picture;
    return map.Calcula_Coordenadas_Calibracion(error);
}

bool TMapa::Gravate_TFW(const TStringNomFitx& target, DString& error) {
    TMatriz3 m = PixelsToProjected();
    // world files count in degrees
    if (projection.Get_Proyeccion() == PROY_LatLon && projection.GetUsaMetros()) {
        TProyeccion degrees = projection;
        degrees.SetUnidadMetros(false);
        const TPuntoCoordE probe(TPuntoGrados(10, 10));
        vector3D inDegrees, inMetres;
        if (degrees.Coords_a_Proyeccion(probe, inDegrees, datum) &&
            projection.Coords_a_Proyeccion(probe, inMetres, datum)) {
            TMatriz3 scale;
            scale.m[0][0] = inDegrees.x / inMetres.x, scale.m[1][1] = inDegrees.y / inMetres.y;
            m = scale * m;
        }
    }
    if (OthersPlaceElsewhere(projection, datum)) {
        TProyeccion told = projection;
        int toldDatum = datum;
        ChooseForOthers(told, toldDatum);
        if (!FitAsTold(*this, told, toldDatum, m)) {
            error = PtrIdiomaDef->Mapas[20602];  // "Some points lie outside what this projection can show."
            return false;
        }
    }
    TFicheroZKV file;
    if (!file.Abre(target, kWriteText | TFicheroZKV::MF_WithoutBom, &error)) return false;
    const vector2D first = m * vector2D(kPixelCentre, kPixelCentre);
    const double least = (std::abs(m.m[0][0]) + std::abs(m.m[1][0])) * 1e-9;  // other programs ask if it is 0
    for (double number : {m.m[0][0], m.m[1][0], m.m[0][1], m.m[1][1], first.x, first.y})
        file.fprintf("%.15f\r\n", std::abs(number) < least ? 0 : number);
    return file.CierraEx(true, &error);
}
