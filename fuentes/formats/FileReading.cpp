#include "formats/FileReading.h"

#include "base/TMonitorProc.h"
#include "elements/ElementFactory.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/TFicheroZKV.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "geo/positions/TRectCoord.h"
#include "net/TInternetZKV.h"
#include "net/http/HttpTransfer.h"

// Fetched once, with progress, however often its reader opens it. It can't be saved where it came from.
static bool ReadFromWeb(TTipoObjetoGPS kind, const TStringNomFitx& address, const char* options,
                        VectorP<TElementoGPS>& read, DString& error, TMonitorProc* monitor) {
    const TStringNomFitx name = PlainFileName(address.Vista().substr(0, address.Vista().find('?')));
    const TStringNomFitx copy = GestorArchivosTemporales.Nuevo(name);
    if (!TInternetZKV().DescargaHTTP_ZKV_File(address, copy, error, monitor) ||
        TMonitorProc::HayStop(monitor) || !ReadFile(kind, copy, options, read, error, monitor))
        return false;
    for (TElementoGPS& e : read) {
        if (e.nombre == copy) e.nombre = address;
        e.bits.nuevo = true;
    }
    return true;
}

TTipoObjetoGPS KindByContent(const TStringNomFitx& name, TTipoObjetoGPS byExtension) {
    if (byExtension != OBJ_Map || !name.es_extension("txt") || IsWebAddress(name.Vista())) return byExtension;
    TFicheroZKV file;
    DString line;
    if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text)) return byExtension;
    file.Lee_BOM();
    file.get_linea(line);
    return line.Vista().starts_with("Grid\t") ? OBJ_Exchange : byExtension;
}

// Each reader takes its own records.
static bool ReadMapSourceText(const TStringNomFitx& name, VectorP<TElementoGPS>& read, DString& error,
                              TMonitorProc* monitor) {
    for (const TTipoObjetoGPS kind : {OBJ_WaypointFile, OBJ_Route, OBJ_Track}) {
        std::unique_ptr<TElementoGPS> e(CreateElement(kind, nullptr));
        TRectCoord extent;
        if (e && e->Lee(name, error, monitor) && e->Incre_Extremos(extent) && extent.lleno)
            read.Anyade(e.release());
    }
    if (!read.Numero() && !error.strlen())
        error.Dsprintf(PtrIdiomaDef->Vuelos[20502], name.nom_fitx_ext().c_str());  // "%s holds no positions."
    return read.Numero() > 0;
}

bool ReadFile(TTipoObjetoGPS kind, const TStringNomFitx& name, const char* options,
              VectorP<TElementoGPS>& read, DString& error, TMonitorProc* monitor) {
    // A map finds its picture beside its address.
    if (IsWebAddress(name.Vista()) && kind != OBJ_Map)
        return ReadFromWeb(kind, name, options, read, error, monitor);
    if (kind == OBJ_Exchange && name.es_extension("txt"))
        return ReadMapSourceText(name, read, error, monitor);
    if (kind == OBJ_Exchange) {
        TGestorGPXvarno reader;
        const bool ok = reader.Lee(name, name, read, error, monitor);
        // What can't be written back whole asks for a name when it is saved.
        for (TElementoGPS& part : read)
            part.bits.nuevo = reader.damaged || part.Tipo() == OBJ_Map || !name.es_extension("gpx");
        return ok;
    }
    std::unique_ptr<TElementoGPS> e(CreateElement(kind, nullptr));
    if (!e) {
        error = PtrIdiomaDef->DudazUZI[20205];  // "This kind of file can't be opened"
        return false;
    }
    if (!ElemsIO.Abre_Elemento_noTh(*e, name, options, error, monitor)) return false;
    read.Anyade(e.release());
    return true;
}
