#pragma once
#include <mutex>
#include <vector>

#include "base/DString.h"

struct TDescPuertoSerie {
    int numero;
    DString descripcion;  // its path, or "USB"

    const DString& GetStrComDesc() const { return descripcion; }
};

// The serial ports, numbered from 0 in the system's order, and last the USB link (PORT_USB), which stands
// for units that mount as disks. Any thread may use it.
class TListaPuertosCOMM {
public:
    void Recalcula();  // asks the system again
    std::vector<TDescPuertoSerie> Ports() const;

    // Both answer -1 while the list is empty.
    int Puerto_Inicial(int number) const;    // that serial port if it is there, else the first port
    int Puerto_Siguiente(int number) const;  // round and round
    // Appends its path; for a number that isn't listed, the path that the user chose last.
    void GetStrPort(int number, DString& path) const;
    DString NameOf(int number) const;  // that path, for the user; "COM1" for number 0 while there is none

private:
    mutable std::mutex mutex_;
    std::vector<TDescPuertoSerie> ports_;
};

extern TListaPuertosCOMM* const ListaPuertosCOM;
