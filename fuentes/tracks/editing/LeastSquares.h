#pragma once

// Small tools for filling in the points of a track.

class TMatrizNM;

// The x that brings a·x nearest to b. False, with x untouched, unless `a` has more rows than columns.
bool Resuelve_Equacion_Sobredimensionada(const TMatrizNM& a, const double* b, double* x);

// The speeds at `count` points, from the mean speed and the change of speed of each step between them.
void Calculate_Real_Speed(int count, const double* mean, const double* change, double* speeds);
