#pragma once
#include <memory>

class TCapaPolilineas;

// A pointer to a layer that becomes null when the layer is deleted. Features outlive layers in sets, undo
// steps and copies; this is how they name theirs.
class LayerRef {
public:
    LayerRef() = default;
    LayerRef(TCapaPolilineas* layer);

    TCapaPolilineas* get() const { return cell_ ? *cell_ : nullptr; }
    operator TCapaPolilineas*() const { return get(); }
    TCapaPolilineas* operator->() const { return get(); }

private:
    std::shared_ptr<TCapaPolilineas*> cell_;
};
