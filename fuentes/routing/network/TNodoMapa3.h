#pragma once
#include "routing/network/TDataCeldaNodos.h"

class TRedMapa;

// A look at one node: its ways out, numbered from 0, and their links.
//
// One that a network has filled keeps its cell alive. One from the joined networks is valid while they are in
// use.
struct TNodoMapa3 {
    int id = kNoNode;
    TPointIG place;
    std::span<const TVecinoCarrEx> entries;
    const TUnion2* links = nullptr;
    TRedMapa* network = nullptr;
    HeldNodes held;

    int Numero() const { return int(entries.size()); }
    TPuntoCoord GetCoords() const { return PlaceAt(place); }
    const TUnion2& Link(int i) const { return links[entries[i].link]; }

    int vecinos_node(int i) const { return entries[i].otherMap ? kNoNode : entries[i].node; }
    int vecinos_speed(int i) const { return entries[i].allowed ? Link(i).speed : 0; }  // 0: not that way
    int vecinos_dist(int i) const { return Link(i).Metres(); }
    int vecinos_cat(int i) const { return Link(i).category; }
    int vecinos_node_tramo(int segment) const;     // kNoNode: no link of that line
    int Numero_Salidas(bool withFootpaths) const;  // that may be driven

    int GetPermisos(int arrival, int departure) const;  // a TurnRule
    bool TieneManiobrasX() const;

    // The entry that leads to the node, by that line if there is one; -1: none.
    int BuscaEnlaceAi(int target) const { return BuscaEnlaceAi_tramo(target, -1); }
    int BuscaEnlaceAi_tramo(int target, int segment) const;
};
