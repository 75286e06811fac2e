#include "polylines/convert/DrawingFiles.h"

#include "drawing/DrawingHooks.h"
#include "elements/filetypes/FileTypes.h"
#include "files/translations/TIdiomaDef.h"

bool Guarda_Dibujo_Vectorial(const TStringNomFitx& file, const TDibujoVectorial& drawing, DString& error,
                             TMonitorProc* monitor) {
    if (FormatosPlugIn.EsFicheroVectImport(file)) return SaveDrawingByPlugIn(file, drawing, error, monitor);
    error = NeedsMissingPlugIn(file)
                ? GetErrorAcad(file)
                : DString(" Guarda_Dibujo_Vectorial: extension no reconocida: ") << file.nom_fitx_ext();
    return false;
}

DString GetErrorAcad(const TStringNomFitx& file) {
    DString format = file.es_extension("SID") ? DString("MrSID") : file.extension(),
            text = PtrIdiomaDef->Mapas[21100];  // "No plug-in for %s files is installed."
    if (!file.es_extension("SID")) format.A_Mayusculas();
    text.Sustituye("%s", format);
    return text;
}

bool NeedsMissingPlugIn(const TStringNomFitx& file) {
    constexpr const char* Formats[] = {"DWG", "DXF", "DGN", "E00", "MIF", "TAB", "SHP", "ECW", "SID"};
    return std::ranges::any_of(Formats,
                               [&](const char* extension) { return file.es_extension(extension); }) &&
           !FormatosPlugIn.EsFicheroVectImport(file) &&
           !(DrawingHooks.EsFicheroRaster && DrawingHooks.EsFicheroRaster(file, false));
}
