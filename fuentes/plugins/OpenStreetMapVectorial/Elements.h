#pragma once
#include "plugins/OpenStreetMapVectorial/Layers.h"
#include "plugins/OpenStreetMapVectorial/Parser.h"

// Hands the host the areas, then the lines, then the points of a file. False after a cancel.
//
// An element names its layer and carries no look of its own, so that it follows the layer by day and night.
// Nodes that the file lacks are left out, and so is a way with fewer than two that it has.
bool SendElements(const OsmData& data, const parserLayersXML& style, VectorSink& sink, Progress& progress);
