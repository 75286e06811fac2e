/*
 * Gives the geocoding tests short ways to ask and to look at what comes back. Answer runs a query
 * on any searcher that has Geocode_a_Coords and keeps the results and their texts in the same
 * order. Warnings and FailureOf turn callbacks and exceptions into texts that matchers can
 * compare.
 */
#pragma once
#include <gmock/gmock.h>

#include "files/Warning_VarnoGPS.h"
#include "geocoding/TGeoCode.h"
#include "geocoding/builder/TIndiceGeoCodesMPVFCreator.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Texts = std::vector<std::string>;

inline TPuntoCoord Degrees(double lon, double lat) { return TPuntoCoord(TPuntoGrados(lon, lat)); }

// "city=Vaduz;street=gewer;streetnum=4"
inline TGeoCode Query(const std::string& params) {
    TGeoCode query;
    query.Lee_StrParams(params.c_str());
    return query;
}

inline TGeoCode PlaceQuery(const char* name, int category = -1) {
    TGeoCode query;
    query.poi_name = name, query.poi_type = category;
    return query;
}

inline std::string TextOf(TGeoCode address) {
    DString text;
    address.A_StrTot(text, false, ",");
    return address.IsMoreMarker() ? TGeoCode::kMoreMarker : text.c_str();
}

// What an index, a map or a set of maps finds.
struct Answer {
    template <class Searcher>
    Answer(Searcher& searcher, const TGeoCode& query, int flags = 0, int limit = 20,
           const TPuntoCoord& from = Degrees(9.5, 47.1)) {
        matches = searcher.Geocode_a_Coords(query, results, flags, limit, next, from);
        for (const TGeoCode& result : results) texts.push_back(TextOf(result));
    }

    VectorP<TGeoCode> results;
    Texts texts;
    DString next;
    int matches;
};

// Collects the warnings while it lives.
struct Warnings : Texts {
    // The callback holds this object's address, and there is one for the whole program: a second
    // Warnings would take it over and leave it unset at its end.
    Warnings() {
        CallbackWarningsVarnoGPS.Func = [this](int, const char* text, int) { push_back(text); };
    }
    ~Warnings() { CallbackWarningsVarnoGPS.Func = nullptr; }
};

// Catches runtime_error and what derives from it; other exceptions pass on to the test. An empty
// text means that the job ended normally.
template <class Job>
std::string FailureOf(Job job) {
    try {
        job();
        return "";
    } catch (const std::runtime_error& failure) {
        return failure.what();
    }
}
