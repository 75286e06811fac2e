/*
 * Saves a drawing through the plug-in that takes the target's extension, and words the refusal
 * when there is none. A known format that lacks its plug-in gets the translated text of
 * GetErrorAcad; other extensions are reported as not recognised.
 */
#include "mapindex/import/DrawingFiles.h"

#include "files/translations/TIdiomaDef.h"
#include "mapindex/host/Channels.h"
#include "mapindex/host/TListaMapasPlugIn.h"

bool Guarda_Dibujo_Vectorial(const TStringNomFitx& file, const TDibujoVectorial& drawing, DString& error,
                             TMonitorProc* monitor) {
    if (ListaMapasPlugIn->EsFicheroVectImport(file))
        return ListaMapasPlugIn->Guarda_Vectorial_Import(file, drawing, error, monitor);
    if (NeedsMissingPlugIn(file)) return Refuse(error, GetErrorAcad(file));
    return Refuse(error, DString(" Guarda_Dibujo_Vectorial: extension no reconocida: ")
                             << file.nom_fitx_ext());
}

DString GetErrorAcad(const TStringNomFitx& file) {
    // plan.dwg is named as DWG in the text, while photo.sid becomes MrSID and keeps its mixed
    // case.
    DString format = file.es_extension("SID") ? DString("MrSID") : file.extension(),
            text = PtrIdiomaDef->Mapas[21100];  // "No plug-in for %s files is installed."
    if (!file.es_extension("SID")) format.A_Mayusculas();
    text.Sustituye("%s", format);
    return text;
}

// Both kinds of plug-in are asked, since the list mixes drawings with images such as ECW and SID.
bool NeedsMissingPlugIn(const TStringNomFitx& file) {
    constexpr const char* Formats[] = {"DWG", "DXF", "DGN", "E00", "MIF", "TAB", "SHP", "ECW", "SID"};
    return std::ranges::any_of(Formats,
                               [&](const char* extension) { return file.es_extension(extension); }) &&
           !ListaMapasPlugIn->EsFicheroVectImport(file) && !ListaMapasPlugIn->EsFicheroRaster(file, false);
}
