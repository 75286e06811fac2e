#pragma once

class TBaliza;
class TBalizas;
class TCapaPolilineas;
class TCjtoPolilineasCoords;
class TPolilineaCoords;
class TRuta;
class TVolGPS;

// Tracks, waypoints and routes become features, and features become them. Positions, names, colours, widths,
// icons and kilometre posts go along; times don't. A `layer` may be null; it gives what the feature leaves
// unset.

// ---- Tracks ----
void Convierte_Track_Polilineas(const TVolGPS& track, TCjtoPolilineasCoords& set);  // one for each section
// -1: all
void Convierte_Track_Polilinea(const TVolGPS& track, TPolilineaCoords& feature, int first, int last);
void Importa_Atributos_Track(const TVolGPS& track, int point, TPolilineaCoords& feature);
void Exportar_Polilinea_a_Track(const TPolilineaCoords& feature, const TCapaPolilineas* layer, TVolGPS& track,
                                bool asSection, bool recalculate);
// false: no line
bool Exportar_CapaPolilineas_a_Track(TCjtoPolilineasCoords& set, int layerId, TVolGPS& track);

// ---- Waypoints ----
// -1: active
void Convierte_Balizas_Polilineas(TBalizas& waypoints, TCjtoPolilineasCoords& set, int layerId);
void Convierte_Baliza_Polilinea(TBaliza& waypoint, TPolilineaCoords& feature, int layerId);
void Exportar_Polilinea_a_WPT(const TPolilineaCoords& feature, const TCapaPolilineas* layer,
                              TBaliza& waypoint);
bool Exportar_CapaPolilineas_a_WPTs(const TCjtoPolilineasCoords& set, int layerId, TBalizas& waypoints);

// ---- Routes ----
void Convierte_Ruta_Polilineas(const TRuta& route, TCjtoPolilineasCoords& set);  // only its waypoints
void Convierte_Ruta_Polilinea(const TRuta& route, TPolilineaCoords& feature);    // with the paths between
void Exportar_Polilinea_a_Ruta(const TPolilineaCoords& feature, TRuta& route);
