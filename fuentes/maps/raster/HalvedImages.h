#pragma once

class TDibIG;

// Images at a half, a quarter, ... of their size, so that lines and lettering stay readable when a map is
// shown small. Made when first asked for, and kept for the maps that were painted last. Only the main thread
// gets them.
namespace halved {

// `halvings`: how often at most. Becomes how often it is: less when the image is small.
const TDibIG& Get(const TDibIG& image, int& halvings);
void Forget(const TDibIG* image);  // it changes, or goes

}  // namespace halved
