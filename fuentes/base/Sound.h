#pragma once
#include <string>
#include <vector>

// The loudspeaker. Any thread may play; nothing waits for a sound to end.
//
// What comes while something plays waits its turn, and is left out when that takes more than five seconds.
// Without a sound device all is taken, and nothing is heard.

enum class WhenBusy { Wait, Drop };

// Each clip is the content of a WAV, MP3 or Ogg file; they are played as one, in order, at a volume of 0 to
// 100. False: none of them can be read, or they were dropped.
bool PlaySoundClips(const std::vector<std::string>& clips, int volume, WhenBusy whenBusy);

bool IsSoundPlaying();  // or waiting
