/*
 * Wraps a RefElemento so that it takes and gives back a T*; the downcast in get() is unchecked and
 * relies on that.
 */
#pragma once
#include "elements/lifetime/RefElemento.h"

// A RefElemento that knows its element's class.
template <class T>
class ElementRef {
public:
    ElementRef() = default;
    ElementRef(T* element) : ref_(element) {}

    T* get() const { return static_cast<T*>(static_cast<TElementoGPS*>(ref_)); }
    operator T*() const { return get(); }
    T* operator->() const { return get(); }

private:
    RefElemento ref_;
};
