#pragma once
#include "geo/positions/TPuntoCoord.h"

struct vector3D;

// Distances in metres, -1 when there is none, and bearings in radians clockwise from
// north. All work across the date line.
enum EAlgoritmoDistancia : int {
    DIST_UTM = 0,        // on the UTM plane
    DIST_Normal = 1,     // as DIST_Sphere
    DIST_Sphere = 2,     // great circle, radius 6371 km
    DIST_Ellipsoid = 3,  // that of datum 0
    DIST_Plane = 4,      // short distances
    DIST_Quick = 5,      // |dx| + |dy|, for ordering only
};

double Distancia(const TPuntoCoord& a, const TPuntoCoord& b, EAlgoritmoDistancia algorithm = DIST_Normal);
double Distancia_Grados(const TPuntoGrados& a, const TPuntoGrados& b,
                        EAlgoritmoDistancia algorithm = DIST_Normal);
double Distancia_UTM(const TPuntoUTM& a, const TPuntoUTM& b);
// With the difference of altitudes, unless one is missing (below -950).
double DistanciaAlts(const TPuntoCoord& a, const TPuntoCoord& b, EAlgoritmoDistancia algorithm = DIST_Normal);
double DistanciaAlts2(const TPuntoCoord& a, const TPuntoCoord& b, double distance);
// Integers only, to sort out near points before measuring; -1 beyond some 2.8 degrees.
int DistanciaRomb(const TPuntoCoord& a, const TPuntoCoord& b);

// From a to b in metres east and north, in a's zone.
bool DistanciaXY(const TPuntoCoord& a, const TPuntoCoord& b, vector2D& xy);
bool DistanciaXY(const TPuntoUTM& a, const TPuntoUTM& b, vector2D& xy);

// Flat: quicker, for near points, -1 when they are the same.
double Demora_Coords(const TPuntoCoord& a, const TPuntoCoord& b, bool plane);
double Demora_Grados(const TPuntoGrados& a, const TPuntoGrados& b, bool plane);
bool Demora_Dist_Grados(const TPuntoGrados& a, const TPuntoGrados& b, double& distance, double& bearing);
double Demora_Proys(const vector3D& a, const vector3D& b);  // on a plane, not normalised

void Calcula_Punto_con_Rumbo_y_Dist(const TPuntoGrados& a, TPuntoGrados& b, double bearing, double distance);
void Calcula_Punto_con_Rumbo_y_Dist(const TPuntoCoord& a, TPuntoCoord& b, double bearing, double distance);
void Calcula_Punto_con_Rumbo_y_Dist(const vector3D& a, vector3D& b, double bearing, double distance);

double AnguloMat_a_Rumbo(double angle);        // from a mathematical angle, not normalised
double Normaliza_AnguloRad(double angle);      // into [0, 2π]
double Diferencia_Rumbos(double a, double b);  // a - b in [-π, π]
double Diferencia_Rumbos(float a, float b);
int Diferencia_Rumbos_Grados(int a, int b);  // in [-180, 180]
