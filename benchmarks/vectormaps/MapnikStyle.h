#pragma once
#include <string>

class TCjtoPolilineasCoords;
class TProyeccion;

// The features of a set as indexed shapefiles, one for each layer and kind, in that projection.
void WriteShapes(const TCjtoPolilineasCoords& set, const TProyeccion& projection, const std::string& folder);

// A Mapnik style that shows them as this program does at that scale. -> its file
std::string WriteStyle(const TCjtoPolilineasCoords& set, double metresPerPixel, const std::string& folder);
