#pragma once
#include <wx/arrstr.h>

#include <optional>

#include "base/DString.h"

class wxItemContainer;

// The items of a combo box, list box, check-list box or radio group: a text each, with a pointer that form
// code may attach. Indexes count from 0; a negative one means the end. Each control class has its own kind of
// list.
//
// Many texts are added fast between BeginUpdate and EndUpdate: they appear together at the end.
class TwxvclItemsA {
public:
    TwxvclItemsA() = default;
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

private:
    std::optional<wxArrayString> waiting_;
};

class TwxvclItemsC : public TwxvclItemsA {  // of a combo box
public:
    explicit TwxvclItemsC(wxItemContainer& owner) : owner_(owner) {}
    void Clear() override;
    int InsertObjectV(int index, const DString& text, void* data) override;
    void AppendVecString(const wxArrayString& texts) override;
    void Delete(int index) override;
    int GetCount() const override;
    void* GetClientData(int index) const override;
    void SetClientData(int index, void* data) override;
    DString GetString(int index) const override;

private:
    wxItemContainer& owner_;
};

class TwxvclItemsL : public TwxvclItemsC {  // of a list box or check-list box
public:
    using TwxvclItemsC::TwxvclItemsC;
};
