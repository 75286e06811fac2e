// Small questions of panels.
#include "document/TDatosDiaCalendario.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "document/collections/TVecBalizas.h"
#include "document/collections/TVecRutas.h"
#include "document/collections/TVecVuelos.h"
#include "maps/mapset/TCjtoCharts.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBaliza.h"
#include "waypoints/TBalizas.h"

// Answers from the open collections what falls on a day and what is loaded. The calendar query
// fills day.objects with the waypoints and tracks of the day, each with a pointer to the element
// and its icon from GetIconD.
void TDatos_VarnoGPS::GetDatosDiaCalendario(TDatosDiaCalendario& day) {
    constexpr double kSecondsOfDay = 86400;
    TTemps midnight, utc;
    midnight.Set_Fecha(day.day);
    Pasa_a_UTC(midnight, utc);
    // Waypoints are compared in UTC. Two hours east of it, the day runs from 22:00 UTC of the day
    // before. Both ends count, so a waypoint at exactly midnight appears on two days.
    const double start = utc.Segs1970(), end = start + kSecondsOfDay;
    const auto add = [&](TElementoGPS& e) {
        TDatosDiaCalendario::TObj& object = day.objects.Anyade(-1);
        object.image = GetIconD(e), object.element = &e;
    };
    for (TBalizas& file : Balizas())
        for (TBaliza& waypoint : file)
            if (waypoint.Temps >= start && waypoint.Temps <= end) add(waypoint);
    for (TVolGPS& track : Tracks()) {
        const double begin = midnight.Segs1970() + track.Hora_Local_Vol();  // its own time zone's
        // It is enough that the track overlaps the day: one from 23:00 to 01:00 is listed on both.
        // Tracks without points have no times to compare.
        if (track.NumeroPuntos() && track.Hora__Salida().Segs1970() < begin + kSecondsOfDay &&
            track.Hora__Llegada().Segs1970() >= begin)
            add(track);
    }
}

TDibIG* TDatos_VarnoGPS::GetIconD(TElementoGPS& e) {
    int index = -1;
    TStringNomFitx file;
    // GetIcon also fills in an index and a file, which aren't needed here.
    return e.GetIcon(index, file);
}

bool TDatos_VarnoGPS::HayFotos() {
    const TElementoGPS* photos = Collection(OBJ_PhotoSet);
    return photos && photos->TieneHijos();
}

bool TDatos_VarnoGPS::HayElementos3DReal() { return HasGround() || Mapas().HayVectorialesPintables3D(); }

bool TDatos_VarnoGPS::SoloCargadoActiveWPT() {
    return Balizas().Numero() == 1 && Balizas().Active() && !ElementSets().Numero() && Mapas().EsVacio() &&
           !Tracks().Numero() && !Rutas().Numero();
}
