#pragma once

#include <memory>
#include <span>
#include <vector>

#include "elements/TElementoGPS.h"

class TLectorFormulas;
class TShapesDBFParser;
enum class Relation;

// The attributes of one feature: a view on a record of a table, whose columns are its fields.
//
// The getters read what the table's template binds, and answer false when it binds or translates nothing.
class TDatosShapeDBF : public TElementoGPS {
public:
    explicit TDatosShapeDBF(TElementoGPS* parent = nullptr) : TElementoGPS(OBJ_Shape, parent) {}

    TShapesDBFParser* parser = nullptr;  // not owned
    int record = -1;

    int Busca(TEnumCampo field) const;  // its column; -1: none
    bool HoldsName() const;             // a column is the feature's name
    bool SetName(const DString& name);
    bool CanHoldName(const DString& name, DString& error) const;  // also true without such a column
    // Of a new feature that has none there yet: in that column, or else in one called NAME.
    void SetFirstName(const DString& name);
    void Asigna(TDatosShapeDBF& other);  // the cells that the other shows, by the names of their columns
    // All cells, in no table: for a feature that goes into another one, whose row takes them by Asigna.
    std::unique_ptr<TDatosShapeDBF> Detached(TElementoGPS* feature) const;
    // Of such a row, the values that a table has no column for, but for the name. Null: there is no table.
    DString WithoutColumnIn(const TShapesDBFParser* table, const DString& name) const;
    // notes the day, and the square metres as hectares, where it is asked to
    void Elem_Modificado(double area);
    double EvalQuery(TLectorFormulas& formula);  // whose variables know their columns

    // ---- For importers. A `required` field that is no column throws a `const char*` ----
    long long Extrae_Campo_Int64(TEnumCampo field, bool required);
    DString Extrae_Campo_DString(TEnumCampo field, bool required);
    bool Extrae_Campo_Bool_Y(TEnumCampo field, bool required);                // it begins with "Y"
    bool Extrae_Campo_Bool_N(TEnumCampo field, bool required);                // it doesn't begin with "N"
    DString Extrae_OrderPath(const TEnumCampo* fields, int first, int last);  // joined by "\"

    // ---- By the template ----
    bool GetStringDatosAux(Relation relation, DString& text) const;
    bool GetName(DString& name, DString& prefix, DString& suffix, DString& shortName,
                 DString& routeNumber) const;
    bool GetLayer(int& layer, int&) const;
    bool GetLayerName(DString& text) const;
    bool GetOneWay(int& value) const;
    bool GetNetworkCategory(short& value) const;
    bool GetPolyId(int& value) const;
    bool GetRoutingSpeed(int& value) const;
    bool GetSpeedLimit(int& value) const;
    bool GetRestrictions(std::span<int, 4> restrictions) const;
    bool GetGeocodeNumbers(short& leftA, short& leftB, short& rightA, short& rightB, short& leftArea,
                           short& rightArea, DString& leftPostcode, DString& rightPostcode) const;
    bool GetRoutingBits(bool& roundabout, bool& ramp, bool& noTruck, bool& tunnel, bool& toll) const;
    bool GetElevation(float& elevation, float& top) const;  // `top` is -1 without a height
    bool GetTelNum(DString& text) const;
    bool GetDescription(DString& text) const;
    bool GetUrl(DString& text) const;
    bool GetIdTMC(DString& text) const;
    bool GetVisible(bool&) const { return false; }
    bool GetColor(TColorIG& colour, int which) const;  // 0: the first colour, 1: the second
    bool GetIconS(DString& icon) const;

    // ---- As an element ----
    void Nom__Elemento(DString& text) override;
    void Vacia() override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    bool Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& choices) override;

private:
    bool Cell(TEnumCampo field, DString& text) const;
    bool SetCell(TEnumCampo field, const CDString& text);
    bool CanHold(TEnumCampo field, const CDString& text, DString& error) const;
    bool Shown(TEnumCampo field, DString& text) const;
    template <class T>
    bool Number(Relation relation, T& value) const;
    template <class T>
    bool Numbers(std::initializer_list<std::pair<Relation, T*>> wanted) const;
    void NoteChangeDate();

    std::vector<std::pair<TEnumCampo, DString>> detached_;
};
