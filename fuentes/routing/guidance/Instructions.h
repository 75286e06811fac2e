#pragma once
#include "routing/guidance/NavigationSymbols.h"

class TRedMapaRedes;
class TRuta;
struct RoutingRules;

// What the driver is told: first at each node alone, then along a stretch of the route.

// How a route goes through a node. Ids are joined ones, kNoNode or -1 when unknown.
struct Passage {
    int node, previous, next;
    int previousSegment = -1, nextSegment = -1;
};

double TurnDegrees(double fromHeading, double toHeading);  // of radians; positive to the right

// ---- At a node (TurnInstruction.cpp) ----
// On foot, one-way streets and forbidden turns are choices too.
TEnumSymbolsNav GetAccionEnNodo(TRedMapaRedes& networks, const Passage& passage, const RoutingRules& rules);

// ---- Along the waypoints `from` to `to`, in this order (InstructionPasses.cpp) ----
void Calcula_PJs(TRedMapaRedes& networks, TRuta& route, int from, int to, const RoutingRules& rules);
void Calcula_Rotondas(TRuta& route, int from, int to);
// These two delete waypoints, and lower `to` by as many.
void Elimina_Balizas_Innecesarias(TRuta& route, int from, int& to);
void Genera_Indicaciones(TRuta& route, int from, int& to);

int Calcula_Giro_Rotonda(double headingIn, double headingOut, int entrySymbol);
