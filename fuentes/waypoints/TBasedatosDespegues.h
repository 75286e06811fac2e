#pragma once
#include <memory>

#include "base/DString.h"
#include "base/Vectors.h"

class TBalizas;
struct TPuntoCoord;

// The known take-off sites: "takeoffs.wpt" beside the settings, read when it is first needed. Names are
// compared exactly. A file that couldn't be read whole is never written. Main thread only.
class TBasedatosDespegues {
public:
    TBasedatosDespegues();
    ~TBasedatosDespegues();

    bool Obten_Despegue(const TPuntoCoord& point, DString& name);  // the nearest, within a kilometre
    // The nearest first; `lines` show each with its distance. False: there is none.
    bool Obten_Todos(VectorS<DString>& names, VectorS<DString>& lines, const TPuntoCoord& point,
                     bool distanceFirst);
    bool Busca_Despegue(const TPuntoCoord&, const char* name);
    // and saves; the user is told of a failure
    void Anyade_Despegue(const TPuntoCoord& point, const char* name);

private:
    TBalizas& Init();
    void Guarda();

    std::unique_ptr<TBalizas> sites_;
    bool readOnly_ = false;
};
extern TBasedatosDespegues BasedatosDespegues;
