#pragma once

// Tells the running copies of the program apart from one that ended while it was guiding the user.
namespace GuidanceMark {
void Set();  // this copy guides him
void Clear();
bool IsElsewhere();  // another copy does, and runs
}  // namespace GuidanceMark
