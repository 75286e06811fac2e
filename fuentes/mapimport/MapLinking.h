#pragma once
#include "mapimport/JobWork.h"

class TRedMapa;

// Lets routes cross between finished maps of one series, at the border nodes that they share.

void Linka_Redes_vmap(TRedMapa& a, TRedMapa& b);  // anew; links to other maps stay

// The pairs of a ".creatorX" file. Each map is linked in a copy, which takes its place with a new checksum.
void Unifica_Mapas(const TStringNomFitx& linkFile, TMonitorProc& monitor);
