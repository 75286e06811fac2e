#pragma once
#include "base/threads/TCriticalSectionZKV.h"
#include "files/TFicheroZKV.h"

// A file that several threads read: each holds the lock from going to a position until it has read there.
class TFicheroThreaded : public TFicheroZKV {
public:
    TCriticalSectionZKV Lock;
};
