#pragma once
#include <string>
#include <string_view>

// A GIF file of pixels that are red, green, blue and alpha, the top row first. Those that are less than half
// opaque become transparent. Empty after a failure. It needs nothing else of the program: the data's packer
// uses it.
std::string EncodeGif(int width, int height, std::string_view pixels);
