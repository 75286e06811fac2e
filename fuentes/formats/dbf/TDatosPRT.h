#pragma once

#include <array>

#include "base/TStringNomFitx.h"
#include "elements/fields/FieldNumber.h"
#include "formats/dbf/TRelacionDbfPolyVarno.h"

class IDCcoord;
class TValCampo;
struct TColorIG;

// The attributes of a feature that a template can take from a table.
// clang-format off
enum class Relation {
    OneWay, LayerId, LayerName, Name, RouteNumber, Speed, Toll,
    RestrictionA1, RestrictionA2, RestrictionB1, RestrictionB2, PolyId,
    LeftNumberA, LeftNumberB, RightNumberA, RightNumberB, Roundabout, NoTruck, Ramp, Tunnel, Ez1, Ez2,
    Elevation, Height, LeftArea, RightArea, ShortName, Prefix, Suffix, Telephone, Colour,
    LeftPostcode, RightPostcode, Ferry, TypeId, NetCategory, SpeedLimit, Description, Url, Tmc,
    Count
};
// clang-format on

// The template of an attribute table, a PRT file beside it: which columns give a feature's name, layer,
// colour and so on, and how they are shown and edited. See docs/track-files.md.
//
// It is read, then each column of the table is linked with its field. Names of columns match in any case.
class TDatosPRT {
public:
    // A column with a task of its own.
    struct Special {
        DString column;
        TEnumCampo field = kNoField;
    };

    Special colour, secondColour, icon, changeDate, changeArea;
    bool cache = false;  // the table is to be held in memory

    bool Lee_PRT(const TStringNomFitx& file);
    bool Lee_PRT_o_Default(const TStringNomFitx& file);  // else "default" beside it, or the program's
    bool Linka(const char* column, TEnumCampo field);    // true: the template says how it is shown

    const TRelacionDbfPolyVarno& operator[](Relation relation) const { return relations_[size_t(relation)]; }
    bool HasLinkedRelation() const;
    bool GetCamposSave(TCampos& fields) const;  // appends the features' fields, labelled with their columns
    TEnumCampo HayCampoFechaModif() const { return changeDate.field; }
    bool GetColor(const DString& key, TColorIG& value, int which) const;  // 0: the first colour
    bool GetIcon(const DString& key, DString& name) const;

    // ---- How a column is shown ----
    int Busca(const char* column) const;  // its entry; -1: none
    int Busca(TEnumCampo field) const;
    bool Magnitud_Campo(const char* column, TEnumTipoMagnitudes& magnitude) const;  // true for a list
    bool Visible(TEnumCampo field, TEnumCampo& conditionField, DString& conditionValue) const;
    bool Modificable(TEnumCampo field) const;
    // A list's items are stored by their identifiers, and chosen by their positions.
    bool Es_Lista(TEnumCampo field) const;
    bool Get_Lista_Campo(IDCcoord*, TEnumCampo field, VectorP<TValCampo>& choices) const;
    // from what is stored to what is shown
    bool Resuelve_Str_Campo(TEnumCampo field, TValCampo& value) const;
    void SubsValorPorId(TEnumCampo field, int position, DString& text) const;

private:
    struct Pair {
        DString key, text;
    };
    struct TDatoAuxCampoDBF {
        DString column, conditionColumn, conditionValue;
        TEnumCampo field = kNoField, conditionField = kNoField;
        bool visible = true, editable = true;
        std::vector<Pair> items;
    };

    void ReadLine(const DString& line);
    void ReadRelation(const DString& name, const DString& value);
    void ReadColumnSetting(const DString& column, const DString& setting, const DString& value);
    const TDatoAuxCampoDBF* Entry(TEnumCampo field) const;
    static const Pair* Find(const std::vector<Pair>& pairs, const DString& key);

    std::array<TRelacionDbfPolyVarno, size_t(Relation::Count)> relations_;
    std::vector<TDatoAuxCampoDBF> entries_;
    std::vector<Pair> colours_, secondColours_, icons_;
};
