#include "view/files/ElementFiles.h"

#include <memory>

#include "elements/ElementFactory.h"
#include "elements/filetypes/Losses.h"
#include "formats/FileReading.h"
#include "formats/TrackContent.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"

bool WriteCopy(const TElementoGPS& e, TStringNomFitx& copy, bool& whole, DString& error) {
    const std::unique_ptr<TElementoGPS> clone(CreateElement(e.Tipo(), nullptr));
    TElementoGPS::TParamsClonate cloning{e.Tipo(), clone.get()};
    if (!clone || !e.Clonate(cloning)) return false;
    if (DString unread; const auto* const track = dynamic_cast<const TVolGPS*>(&e))
        whole = ReadWhole(*track, static_cast<TVolGPS&>(*clone), unread);
    clone->nombre = e.nombre;
    copy.Cambia_Ext(clone->Get_Nom_Guardar_Como().extension());
    TStringNomFitx gpx = copy;
    gpx.Cambia_Ext("gpx");
    const bool gpxHoldsMore = LostInFile(*clone, copy).strlen() && !LostInFile(*clone, gpx).strlen();
    if (gpxHoldsMore || copy.es_extension("UPT")) copy = gpx;  // that one rounds places and cuts names
    if (e.Tipo() != OBJ_Track && !e.Numero())                  // GPX doesn't tell an empty one from none
        copy.Cambia_Ext(e.Tipo() == OBJ_Route ? "rte" : "wpt");
    if (clone->GravateComo(copy, error, nullptr, nullptr)) return true;
    copy = gpx;  // its name tells no format
    if (e.Tipo() == OBJ_Route && LostInFile(*clone, gpx).strlen())
        copy.Cambia_Ext("rte");  // as of a planned one
    return clone->GravateComo(copy, error, nullptr, nullptr);
}

bool WriteGpxCopy(TElementoGPS& e, TBalizas* around, TStringNomFitx& copy, DString& error) {
    copy.Cambia_Ext("gpx");
    if (bool whole; LostInFile(e, copy).strlen())  // as of a swim, or a way along the roads
        return WriteCopy(e, copy, whole, error);
    VectorP<TElementoGPS> alone(2, 2, false);
    if (around) alone.Anyade(*around);
    TVolGPS whole;  // of a recording that is thinned in memory only its file has all points
    const auto* const track = dynamic_cast<const TVolGPS*>(&e);
    const bool isThinned = track && track->puntos_guardados > 0 && ReadWhole(*track, whole, error);
    whole.nombre = e.nombre;
    alone.Anyade(isThinned ? whole : e);
    return TGestorGPXvarno().Guarda(copy, alone, error);
}

bool ReadGpxCopy(TTipoObjetoGPS kind, const TStringNomFitx& copy, VectorP<TElementoGPS>& read) {
    DString error;
    if (!ReadFile(copy.es_extension("gpx") ? OBJ_Exchange : kind, copy, nullptr, read, error, nullptr))
        return false;
    if (!read.Numero()) read.Anyade(CreateElement(kind, nullptr));
    return true;
}
