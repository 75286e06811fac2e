#pragma once

// The coordinate systems and projections by number.
//
// Codes below 100 are fixed and stand in files. From 100 up they belong to the
// projections read from definition files, in loading order, and hold for one run.
enum EProyeccion : int {
    PROY_None = -1,
    PROY_UTM = 0,
    PROY_LatLon = 1,
    PROY_Mercator = 2,
    PROY_TransverseMercator = 3,
    PROY_Lambert_2SP = 4,
    PROY_Lambert_1SP = 5,
    PROY_BNG = 6,
    PROY_Irish = 7,
    PROY_Lambert_I = 8,
    PROY_Lambert_II = 9,
    PROY_Lambert_III = 10,
    PROY_Lambert_IV = 11,
    PROY_Lambert_II_etendu = 12,
    PROY_Swiss = 14,
    PROY_LatLonDegrees = 17,  // asks for latitude and longitude in degrees; what it makes has code 1
    PROY_Polyconic = 18,
    PROY_Automatic = 19,  // UTM in the zone that fits
    PROY_ECEF = 23,
    PROY_ECEF_Sphere = 24,
    PROY_Albers = 25,
    PROY_Lambert_Azimuthal = 26,
    PROY_Lambert_93 = 27,
    PROY_Stereographic = 28,
    PROY_Equirectangular = 29,
    PROY_Mercator_Elliptical = 30,
    PROY_ObliqueStereographic = 31,
    PROY_MGRS = 32,
    PROY_FirstOfFile = 100,
};
