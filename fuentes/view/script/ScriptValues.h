#pragma once
#include "elements/TElementoGPS.h"
#include "elements/lifetime/ElementLinks.h"
#include "geo/plane/TRectIGd.h"
#include "geo/positions/TPuntoCoord.h"
#include "script/TTokenCS.h"

// What scripts hold: values of their own, and handles of the program's elements.

// A script's hold on an element: one of its own, which goes with the last hold, or the number of another's.
class ElementHandle : public ScriptObject {
public:
    unsigned long long Handle() const override { return number; }

    std::shared_ptr<TElementoGPS> own;
    std::shared_ptr<TElementoGPS> within;  // the script's own element that this one lies in
    ElementNumber number = 0;              // of a track point: its track's
    int point = -1;
};
using HandlePtr = std::shared_ptr<ElementHandle>;

HandlePtr OwnHandle(std::shared_ptr<TElementoGPS> element);

// An element that only scripts know, and that no other thread sees.
class ScriptValue : public TElementoGPS {
public:
    ScriptValue() : TElementoGPS(OBJ_Other, nullptr) {}
};

class TVarVarno : public ScriptValue {
public:
    enum Type { Text = 0, Number = 2, Coordinate = 3, Rectangle = 5 };
    explicit TVarVarno(Type t) : type(t) {}

    Type type;
    ScriptText text;
    double number = 0;
    TPuntoCoord coord;
    TRectIGd rect{0, 0, 0, 0};

    // the text
    bool GravateComo(const TStringNomFitx& file, DString& error, TMonitorProc*, const char*) override;
    bool Incre_Extremos(TRectCoord& extent) override;
    TPuntoCoord* CoordPtr(int) override { return type == Coordinate ? &coord : nullptr; }
    DString StrForComparations() const override { return text.Copy(); }
};

HandlePtr NewCoordinate(const TPuntoCoord& place);
HandlePtr NewRectangle(const TRectIGd& rect);

class TVecVarno : public ScriptValue {
public:
    std::vector<HandlePtr> items;  // each owns a TVarVarno
    TVarVarno& Add(TVarVarno::Type type);
    void Sort();
};

class TBroadCastChannel : public ScriptValue {
public:
    DString Id, Name, Web;
};

class TMonitorElemScript : public ScriptValue {};

// Whole, or not at all.
bool WriteTextFile(const TStringNomFitx& file, std::string_view text, DString& error);
bool ReadTextFile(const TStringNomFitx& file, DString& text, DString& error);  // without a UTF-8 mark
