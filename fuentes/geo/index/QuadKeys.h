#pragma once

class DString;
struct TRectIGd;
struct vector2D;

// The keys of web map tiles: one digit a level, each choosing a quarter of the square
// before it. 0 north-west, 1 north-east, 2 south-west, 3 south-east, counted from the
// character `base`. Coordinates are metres of the spherical Mercator plane.

// False: a character that is no digit of a key; the rectangle stays at what was read so far.
bool QuadTreeStr_to_Rect(const char* key, TRectIGd& rect, char base = '0');
bool CoordM_to_QuadTreeStr(int levels, const vector2D& point, DString& key);
