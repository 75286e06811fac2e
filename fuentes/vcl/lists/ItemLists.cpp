#include "vcl/lists/ItemLists.h"

#include <wx/ctrlsub.h>

void TwxvclItemsA::BeginUpdate() {
    EndUpdate();
    waiting_.emplace();
}

void TwxvclItemsA::EndUpdate() {
    if (!waiting_) return;
    const wxArrayString texts = *std::exchange(waiting_, std::nullopt);
    if (!texts.empty()) AppendVecString(texts);
}

int TwxvclItemsA::InsertObject(int index, const DString& text, void* data) {
    if (!waiting_ || data || index >= 0) return InsertObjectV(index, text, data);
    waiting_->Add(text);
    return GetCount() + static_cast<int>(waiting_->size()) - 1;
}

void TwxvclItemsC::Clear() { owner_.Clear(); }

int TwxvclItemsC::InsertObjectV(int index, const DString& text, void* data) {
    return index < 0 ? owner_.Append(text, data) : owner_.Insert(text, static_cast<unsigned>(index), data);
}

void TwxvclItemsC::AppendVecString(const wxArrayString& texts) { owner_.Append(texts); }
void TwxvclItemsC::Delete(int index) { owner_.Delete(static_cast<unsigned>(index)); }
int TwxvclItemsC::GetCount() const { return static_cast<int>(owner_.GetCount()); }

void* TwxvclItemsC::GetClientData(int index) const {
    return owner_.HasClientUntypedData() ? owner_.GetClientData(static_cast<unsigned>(index)) : nullptr;
}

void TwxvclItemsC::SetClientData(int index, void* data) {
    owner_.SetClientData(static_cast<unsigned>(index), data);
}

DString TwxvclItemsC::GetString(int index) const { return owner_.GetString(static_cast<unsigned>(index)); }
