#pragma once
#include "base/DString.h"

class TItemXML;
class TProyeccion;
class TProyeccionVirtual;

// Projections and datums in the well-known text of ".prj" files, as GIS programs write and read it.

// "" with the reason when the text has no form for the projection.
DString WellKnownText(const TProyeccion& projection, int datum, DString& error);

// Two projections of ours have other coordinates than those of that name, but for some datums: Mercator, and
// the Swiss Grid, which is defined for its own one alone.
bool OthersPlaceElsewhere(const TProyeccion& projection, int datum);
// What they are told instead.
void ChooseForOthers(TProyeccion& projection, int& datum);

// The name by which the program knows a method, such as "Lambert Conformal Conic"; itself when they are the
// same.
DString ProjectionOfMethod(const DString& method, const TItemXML& parameters);

// Sets the parameters of a definition, and its shift in metres where its false origin is another than usual.
// False: a parameter is missing, or it is another than the projection always has.
bool ReadParameters(TProyeccionVirtual& definition, const TItemXML& parameters, DString& error);
