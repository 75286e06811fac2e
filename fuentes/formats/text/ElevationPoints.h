#pragma once

class TStringNomFitx;

// Is it a text as elevation models are exported: a line for each node with a height, row by row, as
// "1  431000  4580000  812.5  0" (number, x, y, height, 0)? Other lists of points aren't taken for
// one, as theirs lie in no rows.
bool IsElevationPoints(const TStringNomFitx& file);
