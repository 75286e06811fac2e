#pragma once
#include <vector>

#include "base/DString.h"
#include "vcl/Events.h"

class TDibIG;
class TListBox;

// The items of a list box whose lines show an icon and a text. Its form hands the painting to DrawItem.
class TListBoxIconos {
public:
    struct TItemListBoxIconos {
        DString text;
        int image;  // a cell of the strip; 0 or less: none
        int data;
    };

    void Init(TListBox* box, const TDibIG* strip);  // the strip may be null
    const std::vector<TItemListBoxIconos>& Items() const { return items_; }
    std::vector<int> Selected() const;  // ascending
    int GetSelIndex() const;

    void Vacia();
    void Anyade_Imagen(int position, const DString& text, int image, int data);  // -1: at the end
    void Elimina(int index);
    void Intercambia(int a, int b);
    void DrawItem(int index, const TRectIG& r, TOwnerDrawState state) const;

private:
    bool Exists(int index) const { return size_t(index) < items_.size(); }

    TListBox* box_ = nullptr;
    const TDibIG* strip_ = nullptr;
    std::vector<TItemListBoxIconos> items_;
};
