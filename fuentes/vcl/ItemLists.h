#pragma once
#include <wx/arrstr.h>

#include <optional>

#include "base/DString.h"

class wxWindow;

// The items of a combo box, list box, check-list box or radio group: a text each, with a pointer that form
// code may attach. Indexes count from 0; a negative one means the end. Each control class has its own kind of
// list.
//
// Many texts are added fast between BeginUpdate and EndUpdate: they appear together at the end.
class TwxvclItemsA {
public:
    explicit TwxvclItemsA(wxWindow* owner) : owner_(owner) {}
    virtual ~TwxvclItemsA() = default;
    TwxvclItemsA(const TwxvclItemsA&) = delete;
    TwxvclItemsA& operator=(const TwxvclItemsA&) = delete;

    void BeginUpdate();  // what an earlier one has gathered is added first
    void EndUpdate();
    int InsertObject(int index, const DString& text, void* data = nullptr);  // the item's index
    int Add(const DString& text, void* data = nullptr) { return InsertObject(-1, text, data); }

    virtual void Clear() = 0;
    virtual int InsertObjectV(int index, const DString& text, void* data) = 0;
    virtual void AppendVecString(const wxArrayString& texts) = 0;
    virtual void Delete(int index) = 0;
    virtual int GetCount() const = 0;
    virtual void* GetClientData(int index) const = 0;
    virtual void SetClientData(int index, void* data) = 0;
    virtual DString GetString(int index) const = 0;

protected:
    wxWindow* owner_;  // whose items they are

private:
    std::optional<wxArrayString> waiting_;
};
