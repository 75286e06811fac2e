#pragma once
#include "base/DString.h"
#include "base/Vectors.h"

// The names of the brush fill styles; a style's number is its place in the list.
void RetornaStringTexturas(VectorS<DString>& names);
