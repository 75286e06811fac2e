#pragma once

class TElementoGPS;

// Pairs of elements that belong together: a file in a data folder, and the element that was opened from it.
//
// When one of them goes, the other is told (DesvinculaLink). Every element that is destroyed leaves its pairs
// by itself; one that goes before that calls Deleted. Main thread only.
class TTablaLinksElemGPS {
public:
    static void Linka(TElementoGPS* a, TElementoGPS* b);  // a pair is kept once; null does nothing
    static void Deleted(TElementoGPS* e);
    static TElementoGPS* GetOtro(const TElementoGPS* e);  // the partner in its first pair, or null
};
