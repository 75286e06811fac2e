/*
 * Gathers texts that are added at the end during an update and appends them in one call.
 */
#include "vcl/ItemLists.h"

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
    // With 3 items shown and 2 waiting, this one included, the index is 4.
    return GetCount() + static_cast<int>(waiting_->size()) - 1;
}
