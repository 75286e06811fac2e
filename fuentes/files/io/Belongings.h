#pragma once
#include <string>

// Gives a new file what belongs to the old one beside its content, before it takes its place: owner, rights,
// access list, and what the file manager keeps with it, such as tags and stars. As far as the system lets us:
// a memory card knows none of them.
void TakeBelongings(const std::string& old, int next);  // an open file
void TakeBelongings(const std::string& old, const std::string& next);
