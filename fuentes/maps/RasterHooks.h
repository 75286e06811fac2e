#pragma once

// Tells the drawing room of the cell cache, of rmap files and of tiled sets. The first map or set of maps
// that is made calls it; further calls do nothing.
void InstallRasterHooks();
