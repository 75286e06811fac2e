#pragma once
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

class TElementoGPS;
struct TRectCoord;

// What the online services ask of the window. The root of the data tree derives from it; a document without
// one downloads, but shows nothing. Main thread only, but for OpenDownloads.
class OnlineHost {
public:
    static OnlineHost* Of(TElementoGPS* e);  // the root above `e`, or null

    virtual bool VisibleArea(TRectCoord& area) = 0;
    virtual void OpenDownloads(const VectorS<TStringNomFitx>& files) = 0;  // a worker doesn't wait for it
    virtual void ShowWebPage(const char* address) = 0;
    virtual void PostCommand(int id, const DString& options) = 0;  // after the present event

protected:
    ~OnlineHost() = default;
};
