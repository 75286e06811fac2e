#pragma once
#include "base/TUnidades.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/TValCampo.h"

// Between points that may lie beside each other, or a day's drive apart: metres, and from 1000 on kilometres.
bool IsStretchDistance(TEnumCampo field);

// To something ahead: near it in metres, and with few figures.
bool IsNavigationDistance(TEnumCampo field);

// Writes a figure as all fields do, rounded to the nearest. Ways and areas have four figures, others lose a
// single place that is 0.
void WriteFigure(DString& text, double n, int decimals, char mark, TEnumTipoMagnitudes magnitude);

// Of a distance in that unit: four figures, as 5.213 km and 52.13 km.
int DecimalsOfWay(double n, int unit, int of_short_ones);

DString MinutesAndSeconds(double minutes);  // a pace, as runners read it: 5.5 minutes are 5:30

// In which a text tells this value to the user: 300 m, but 2 miles.
TEnumUnidades UnitShown(TEnumCampo field, double international);

// A unit may follow, but no more digits: "1.234,5" and "3 000" would be read as 1.234 and 3. Only an altitude
// may have marks between its thousands.
bool StartsNumber(const DString& text, TEnumTipoMagnitudes magnitude = MAG_None);

// What a person has typed or pasted, in the user's unit: "1,5 km" is 1500 where metres are shown. Of an
// altitude, "1.890" is 1890 in Spanish, and "1,890" in English.
TValCampo TypedNumber(const DString& text, TEnumCampo field, TEnumTipoMagnitudes magnitude);

// The number of a value that was written for the user, in the international unit again.
double InInternationalUnit(TEnumCampo field, const TValCampo& written);

// Of small distances to the route or a goal: a tenth of a mile is too coarse for alarms and anchorages.
TEnumUnidades UnitBesideRoute(TEnumUnidades ofUser);
// Whose unit the user reads it in: ways follow distances, though their magnitude is that of radii, and water
// its depths.
TEnumTipoMagnitudes MagnitudeShown(TEnumCampo field, TEnumTipoMagnitudes magnitude);
// In which the user reads the field's numbers. The error of a position is always small.
TEnumUnidades UsersUnit(TEnumCampo field, TEnumTipoMagnitudes magnitude);

// Turns a field's numbers into texts. Lists of values make one of these and use it for all: the user's units
// and decimals are looked up once.
//
// A number in the international unit becomes one in the user's (or in the one that the value names), unless
// the request wants it as it is. Magnitudes without units keep their text.
class FieldFormat {
public:
    FieldFormat(TEnumCampo field, TEnumTipoMagnitudes quantity, const TParamsRetValCampo& p);
    void Format(TValCampo& val) const;

private:
    TEnumUnidades UnitFor(double n) const;
    void ToUnit(TValCampo& val, double& n) const;
    int Decimals(double& n, int unit) const;

    TEnumCampo field_;
    TEnumTipoMagnitudes magnitude_;
    TParamsRetValCampo p_;
    bool isText_, navigation_;
    TEnumUnidades ofUser_ = UNI_None, international_ = UNI_None;
    int decimals_ = 0, digits_ = 0;
    double fewDigitsFrom_ = 0;
    char mark_ = '.';
};
