/*
 * Saves vector drawings through the plug-ins for their formats, and settles which projection the
 * coordinates are written in. A shapefile is a group of files: the shapes are written first under
 * a staged name, then old indexes are removed and the projection file is added. The remaining
 * functions tell a format whose plug-in isn't installed from one that is unknown, and word the
 * message.
 */
#include "polylines/convert/DrawingFiles.h"

#include "drawing/DrawingHooks.h"
#include "elements/filetypes/FileTypes.h"
#include "files/TFicheroZKV.h"
#include "files/folders/SafePaths.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/WellKnownText.h"

bool Guarda_Dibujo_Vectorial(const TStringNomFitx& file, const TDibujoVectorial& drawing, DString& error,
                             TMonitorProc* monitor) {
    if (PlugInFormats.EsFicheroVectImport(file)) return SaveDrawingByPlugIn(file, drawing, error, monitor);
    error = NeedsMissingPlugIn(file)
                ? GetErrorAcad(file)
                : DString(" Guarda_Dibujo_Vectorial: extension no reconocida: ") << file.nom_fitx_ext();
    return false;
}

TProyeccion ProjectionForExport(const TStringNomFitx& file, const TRectCoord& extent) {
    return ProjectionInFile(ProyeccionExport, DatumExport, file, extent);
}

// Works on its own copy of the projection. The order matters: an unset projection becomes degrees
// first, and only one that is still UTM after that gets a zone. A zone number below 1 means that
// none was chosen; the best one for the centre of the extent is taken, if there is an extent.
TProyeccion ProjectionInFile(TProyeccion projection, int datum, const TStringNomFitx& file,
                             const TRectCoord& extent) {
    if (projection.Es_NULL()) projection.Set_Proyeccion(PROY_LatLon);
    // What other programs would lay elsewhere is written in degrees.
    if (file.es_extension("SHP") && OthersPlaceElsewhere(projection, datum))
        projection.Set_Proyeccion(PROY_LatLon);
    projection.SetUnidadMetros(false);
    if (projection.Get_Proyeccion() == PROY_UTM && projection.Get_Zona_UTM().numero < 1 && extent.filled)
        projection.SetZonaOptima(extent.Centro());
    if (file.es_extension("SHP") && projection.TieneOffsets()) {  // its projection file tells none
        projection.Set_unidad_xy(UNI_Metre), projection.Set_unidad_z(UNI_Metre);
        projection.Set_propz(1), projection.Set_offsets({0, 0, 0});
    }
    return projection;
}

// A side file that exists is reused under its own name. A new one follows the case of the shapes:
// PRJ beside SHP, prj beside shp.
TStringNomFitx ShapefileParts::Part(const char* extension) const {
    TStringNomFitx part = shapes_;
    if (FindSideFile(shapes_, extension, part)) return part;
    DString wanted = extension;
    if (shapes_.extension() == "SHP") wanted.A_Mayusculas();
    part.Cambia_Ext(wanted);
    return part;
}

bool ShapefileParts::Write(const TDibujoVectorial& drawing, const TProyeccion& projection, int datum,
                           DString& error, TMonitorProc* monitor) {
    constexpr int kText = TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary;
    const TStringNomFitx shapes = files.Stage(shapes_);
    files.StageWith(shapes, "shx", Part("shx"));
    // The error would name the staged file, so the real name is put in its place. A failure here
    // leaves the old indexes alone.
    if (!Guarda_Dibujo_Vectorial(shapes, drawing, error, monitor))
        return error.Sustituye(shapes, shapes_), false;
    // Other programs would look their shapes up in the old ones.
    for (const char* index : {"sbn", "sbx", "qix"})
        if (TStringNomFitx old; FindSideFile(shapes_, index, old)) files.Remove(old);
    TFicheroZKV file;
    const TStringNomFitx name = Part("prj");
    // A text given beforehand wins over one made from the projection. If neither yields a text,
    // the result is false and no projection file is opened.
    const DString text = prj.strlen() ? prj : WellKnownText(projection, datum, error);
    return text.strlen() && file.Abre(files.Stage(name), kText, &error) &&
           CloseStaged(file, file.PonTokenBin(text.c_str(), text.strlen()), name, error);
}

DString GetErrorAcad(const TStringNomFitx& file) {
    DString format = file.es_extension("SID") ? DString("MrSID") : file.extension(),
            text = PtrIdiomaDef->Mapas[21100];  // "No plug-in for %s files is installed."
    // MrSID keeps its mixed case; other extensions are shown in capitals.
    if (!file.es_extension("SID")) format.A_Mayusculas();
    text.Sustituye("%s", format);
    return text;
}

// True only for a listed format that no plug-in takes as vectors and that can't be read as a
// raster either. The raster hook may be unset, so it is tested before it is called.
bool NeedsMissingPlugIn(const TStringNomFitx& file) {
    constexpr const char* kFormats[] = {"DWG", "DXF", "DGN", "E00", "MIF", "TAB", "SHP", "ECW", "SID"};
    return std::ranges::any_of(kFormats,
                               [&](const char* extension) { return file.es_extension(extension); }) &&
           !PlugInFormats.EsFicheroVectImport(file) &&
           !(DrawingHooks.EsFicheroRaster && DrawingHooks.EsFicheroRaster(file, false));
}
