// Writes the program's own map file.
#include <numbers>

#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "elements/filetypes/FileTypes.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/markup/TGestorXML.h"
#include "geo/datums/TListaDatums.h"
#include "maps/element/TVecSubMapas.h"
#include "maps/mapfiles/MapText.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "polylines/layers/TCapasPolilineasMain.h"
#include "vectormaps/TMapaVectorial.h"

namespace {

constexpr double kDegreesPerRadian = 180 / std::numbers::pi;
// An offset whose x and y both lie within this distance of zero counts as none, and Calibration
// then writes no Offset line.
constexpr double kLeastOffset = 1e-6;

// Rewrites the item in place, children included, so it must be given a copy. Elements clones
// imageXml before calling it, which keeps the map's own tile names as they were.
void MakeTileNamesRelative(TItemXML& item, const TStringNomFitx& target) {
    for (int i = 0; i < item.Numero(); i++) MakeTileNamesRelative(item[i], target);
    if (item.Nombre == "filename") item.Value = RelativeTo(item.Value, target);
}

// Meant for one call of Write. It keeps references to the map, the file and the target name, so
// all three must outlive it. The constructor settles datum_ once, and the Datum line, the
// calibration points and the zone's coordinates all use it. That keeps the file consistent when
// the datum differs from the map's own.
class ImpWriter {
public:
    ImpWriter(TMapa& map, TFicheroZKV& file, const TStringNomFitx& target, bool selfContained)
        : map_(map), file_(file), target_(target), selfContained_(selfContained), datum_(map.datum) {
        // Who reads vectors through this file takes their datum from here.
        const auto* const vectors = dynamic_cast<const TMapaVectorial*>(map.vectorMap.get());
        // A negative sourceDatum leaves the map's own datum in force. If the map has datum 5 and
        // its vectors came in 3, the header names 3 and Calibration converts the points from 5 to
        // 3.
        if (vectors && vectors->sourceDatum >= 0 && PlugInFormats.EsFicheroVectImport(map.vectorFile))
            datum_ = vectors->sourceDatum;
    }

    // A map with sub-maps gets no Map, calibration or zone section of its own, only the header and
    // what Elements writes, where its layers are listed. The zone doesn't depend on the test
    // before it: it is written even when there is no picture or vector file to calibrate.
    void Write() {
        Line(kMapFileTitle);
        Header();
        if (!map_.HasSubMaps()) {
            Content();
            if (selfContained_ || map_.imageFile.strlen() || map_.imageXml || map_.vectorFile.strlen())
                Calibration();
            Zone();
        }
        Elements();
    }

private:
    void Line(const char* text) { file_.fprintf("%s\r\n", text); }

    // A value must stay on one line, or its remainder would be read as another line of the file.
    // Carriage returns go first and line feeds then become spaces, so "a\r\nb" is written as "a
    // b". The value is taken by copy because it is altered here.
    void Key(const char* key, DString value) {
        value.Elimina_Caracter_Todos('\r');
        value.Sustituye('\n', ' ');
        file_.fprintf("%s=%s\r\n", key, value.c_str());
    }

    void ProjectionKey(const char* key, const TProyeccion& projection) {
        DString text;
        projection.Guarda_IMP(text);
        Key(key, text);
    }

    // The first point decides for all of them. Header announces the result as Coordinates and
    // Calibration writes each point with it, so both must go on asking here. If point 0 is
    // missing, projectedPoints decides.
    int PointSystem() const {
        const bool utm = map_.points.Existe(0) && map_.points[0].coord.Tipo() == PROY_UTM;
        return utm ? POINTS_Utm : map_.projectedPoints ? POINTS_Projected : POINTS_Degrees;
    }

    void Header() {
        DString version, datum;
        GetSWVersion(version);
        Datums->Obten_Str(datum, datum_);
        // A base projection set in the vector map goes before the map's own.
        const bool ofVectors = map_.vectorMap && !map_.vectorMap->Proyeccion_Base().Es_NULL();
        Line("<Header>");
        Key("Version", "2");
        Key("VerVarnoGPS", version);
        ProjectionKey("Projection", ofVectors ? map_.vectorMap->Proyeccion_Base() : map_.projection);
        if (map_.viewProjection) ProjectionKey("ProjectionToView", *map_.viewProjection);
        file_.fprintf("Coordinates=%d\r\n", PointSystem());
        Key("Datum", datum);
        // One limit above -0.5 is enough to write both, and zero counts as set: 0 and -1 give
        // "0.000" and "-1.000".
        if (map_.coarsestScale > -0.5 || map_.finestScale > -0.5)
            file_.fprintf("MaxZoomLevel=%.3f\r\nMinZoomLevel=%.3f\r\n", map_.coarsestScale, map_.finestScale);
        if (map_.displayName.strlen()) Key("Name", map_.displayName);
        if (map_.description.strlen()) Key("Description", map_.description);
        Line("</Header>");
    }

    void Content() {
        Line("<Map>");
        // When self-contained, the test stops before Obten_Path_Dib, so path is still the target
        // and the Bitmap line names the target itself.
        if (TStringNomFitx path = target_; selfContained_ || map_.Obten_Path_Dib(path)) {
            Key("Bitmap", RelativeTo(path, target_));
            file_.fprintf("BitsPerPixel=%d\r\n", map_.bitsPerPixel);
        }
        if (map_.vectorFile.strlen()) Vectors();
        file_.fprintf("BitmapWidth=%d\r\nBitmapHeight=%d\r\n", map_.imageWidth, map_.imageHeight);
        if (map_.transparentColour != TMapa::kNoColour) {
            file_.fprintf("TransparentColor=%u\r\nTolTransparentColor=%d\r\n",
                          unsigned(map_.transparentColour), map_.colourTolerance);
        }
        if (map_.reloadPeriod > 1 && !selfContained_) file_.fprintf("ReloadTime=%.1f\r\n", map_.reloadPeriod);
        if (map_.remote && !selfContained_) Key("Remote", "1");
        // Angles are held in radians and written in degrees, with -1 for unset: pi/2 gives 90.000.
        if (map_.orientation != -1)
            file_.fprintf("Orientation=%.3f\r\n", map_.orientation * kDegreesPerRadian);
        // The file holds the whole range and the map half of it, so pi/4 is written as 90.000 and
        // has to be halved when read back.
        if (map_.orientationHalfRange != -1)
            file_.fprintf("OrientationRange=%.3f\r\n", 2 * map_.orientationHalfRange * kDegreesPerRadian);
        map_.CalcTipoMapa();
        file_.fprintf("Type=%d\r\n", map_.kind);
        Line("</Map>");
    }

    void Vectors() {
        Key("VectorMap", RelativeTo(map_.Pon_Path_Archivo_Mapa(map_.vectorFile), target_));
        // The vector file can be named without its map being loaded. Its name is still kept, but
        // scale and icons need the loaded map.
        if (!map_.vectorMap) return;
        if (map_.vectorMap->TieneEscalaImpuesta())
            file_.fprintf("ScaleMpix=%.8f\r\n", map_.vectorMap->Escala_Mpix());
        if (const TStringNomFitx icons = map_.GetPathIcons(); icons.strlen())
            Key("PoiImages", icons.nom_fitx_ext());
    }

    void Calibration() {
        Line("<Calibration>");
        for (int i = 0; i < map_.points.Numero(); i++) {
            // Gaps keep their numbers: with point 1 missing, the file has P0 and P2.
            if (!map_.points.Existe(i)) continue;
            // A copy, because the change of datum below must not reach the map's own points.
            TPuntoUnion point = map_.points[i];
            if (datum_ != map_.datum) point.coord.Convierte_Datum(map_.datum, datum_);
            DString text;
            point.Grava_IMP2(text, PointSystem(), datum_);
            Key(DString("P") << i, text);
        }
        if (std::abs(map_.offset.x) > kLeastOffset || std::abs(map_.offset.y) > kLeastOffset)
            file_.fprintf("Offset=%.8f,%.8f\r\n", map_.offset.x, map_.offset.y);
        Line("</Calibration>");
    }

    void Zone() {
        int index = 0;
        // Limits in pixels are used only without a vector file. Otherwise the coordinates are
        // written, provided the zone is explicit or there are no pixel limits. A vector map with
        // pixel limits and no explicit zone therefore gets no section at all.
        if (map_.zonePixels.Numero() && !map_.vectorFile.strlen()) {
            Line("<MainPolygonBitmap>");
            for (const vector2D& vertex : map_.zonePixels)
                file_.fprintf("M%d=%.1f,%.1f\r\n", index++, vertex.x, vertex.y);
            Line("</MainPolygonBitmap>");
        } else if (!map_.zoneCoords->Vertices().empty() && (map_.explicitZone || !map_.zonePixels.Numero())) {
            Line("<MainPolygonCoords>");
            for (TPuntoCoord vertex : map_.zoneCoords->Vertices()) {
                vertex.Convierte_Datum(-1, datum_);
                file_.fprintf("M%d=%.7f,%.7f\r\n", index++, vertex.Lon(), vertex.Lat());
            }
            Line("</MainPolygonCoords>");
        }
    }

    void Elements() {
        TGestorXML xml;
        if (map_.imageXml && !selfContained_) {
            TItemXML data("BitmapData");
            map_.imageXml->CloneTo(*data.NewItem(""));
            MakeTileNamesRelative(data, target_);
            xml.GuardaItem(file_, data, 0);
        }
        if (map_.layersInFile && map_.vectorMap) {
            const TCapasPolilineasMain& layers = *map_.vectorMap->GetCapas();
            layers.Guarda_IMP(file_, 0, &layers.idiomas);
        }
        if (map_.subMaps) {
            const TItemXML layers = HyperMapLayers(map_, target_);
            Line("<HiperMapLayers>");
            // The children are saved one by one because the enclosing tags are written by hand, so
            // the root item itself doesn't reach the file.
            for (int i = 0; i < layers.Numero(); i++) xml.GuardaItem(file_, layers[i], 1);
            Line("</HiperMapLayers>");
        }
        if (map_.propertiesXml) xml.GuardaItem(file_, *map_.propertiesXml, 0);
        if (map_.contextMenu) {
            Line("<ContextMenu>");
            map_.contextMenu->Guarda_Vector_XML(file_);
            Line("</ContextMenu>");
        }
    }

    TMapa& map_;
    TFicheroZKV& file_;
    const TStringNomFitx& target_;
    // When true, Bitmap names the target, Calibration is written even without a picture or vector
    // file, and ReloadTime, Remote and BitmapData are left out.
    const bool selfContained_;
    int datum_;
};

}  // namespace

void TMapa::Guarda_IMP2(TFicheroZKV& file, const TStringNomFitx& target, bool selfContained) {
    ImpWriter(*this, file, target, selfContained).Write();
}

DString TMapa::Guarda_Calibracion_a_Str(const TStringNomFitx& rmapName) {
    TFicheroZKVdatos file(kWriteText);
    Guarda_IMP2(file, rmapName, true);
    int length = 0;
    // Closing the file hands over its bytes and fills in length, so it has to come before the text
    // is built. The text is made from that length, not from a closing zero.
    const FileBuffer bytes = file.Cierra_Retornando_Ptr(length);
    return DString(reinterpret_cast<const char*>(bytes.get()), length);
}
