#pragma once
#include <cstddef>

// Says that a block of memory will be filled soon, from its start on. The system then hands it out in large
// pages where it has them, which spares a fault for every few kilobytes. Small blocks are left alone.
void FillsSoon(void* block, size_t bytes);
