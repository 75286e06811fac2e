#pragma once
#include <memory>
#include <optional>
#include <utility>

#include "elements/lifetime/RefElemento.h"
#include "frames/lists/ListKinds.h"

class TValCampo;
enum TEnumCampo : int;

// The rows of a list in the order of the data: each is an index into the listed element.
//
// Any index may be asked for at any time: one that is gone, or whose element is, has no element and no
// values. Main thread only.
class ListRows {
public:
    static std::unique_ptr<ListRows> Of(TElementoGPS& element, ListKind kind);
    virtual ~ListRows() = default;

    TElementoGPS* Element() const { return element_; }  // null: it is gone
    virtual int Count() const = 0;
    virtual TElementoGPS* At(int index) const = 0;
    virtual int IndexOf(const TElementoGPS& row) const = 0;  // -1: none of them
    // Who tells that field of the row, and which of his it is.
    virtual std::pair<TElementoGPS*, TEnumCampo> HolderOf(int index, TEnumCampo field) const {
        return {At(index), field};
    }

    // As a list shows it, without its unit. False: there is none.
    virtual bool Value(int index, TEnumCampo field, TValCampo& value) const;
    virtual std::optional<double> Number(int index, TEnumCampo field) const;  // to sort by
    // The value in one line; of a picture, its name. `otherUnit`: with its unit where that isn't the
    // column's.
    DString Text(int index, TEnumCampo field, bool otherUnit) const;

    enum class Change { Nothing, Values, Order };      // appending keeps the order
    virtual Change Reread() { return Change::Order; }  // after news of the element

protected:
    explicit ListRows(TElementoGPS& element) : element_(&element) {}
    virtual bool Fetch(int index, TEnumCampo field, TValCampo& value, bool international) const;

private:
    RefElemento element_;
};

bool IsPictureField(TEnumCampo field);
bool IsNumberField(TEnumCampo field);
DString WithUnit(DString name, TEnumCampo field);  // "Altitude [m]"
