#pragma once

// The ids of the layers that the factory itself gives to features. All of them are styled in
// data/mapfactory/layers.txt.
enum FactoryLayer : int {
    LAYER_Motorway = 0,
    LAYER_MajorRoad = 1,
    LAYER_OtherMajorRoad = 2,
    LAYER_SecondaryRoad = 3,
    LAYER_ConnectingRoad = 4,
    LAYER_Street = 6,
    LAYER_MinorStreet = 7,
    LAYER_Pedestrian = 8,
    LAYER_ServiceRoad = 21,
    LAYER_UnclassifiedRoad = 23,
    LAYER_Unpaved = 25,
    LAYER_Ferry = 26,
    LAYER_FourWheelTrack = 28,
    LAYER_Restaurant = 4353,  // the kinds of kitchen follow it
    LAYER_OtherKitchen = 4607,
    LAYER_Underground = 4611,
    LAYER_RailwayStation = 4612,
    LAYER_Credit = 6159,
    LAYER_Coast = 7681,
    LAYER_Frontier,
    LAYER_RegionBorder,
    LAYER_ProvinceBorder,
    LAYER_Railway = 7937,
    LAYER_FirstSettlement = 8192,
    LAYER_Capital,
    LAYER_GreatCity,
    LAYER_City,
    LAYER_Town,
    LAYER_Village,
    LAYER_Hamlet,
    LAYER_LastSettlement = 8448,
    LAYER_Unknown = 16383,
};

constexpr bool IsLayerSM(int layer) {
    return layer >= LAYER_FirstSettlement && layer <= LAYER_LastSettlement;
}

// The layer of an MP object. Its code is a line's type, 0x100000 + a polygon's, or 0x300000 + a point's type
// and subtype.
int MapMPLayers(int code);
int MapMPLayersBits(int code);  // the flags of a TExtRoutingInfo that a line's type implies
