#pragma once
#include <deque>

#include "mapimport/TTablaTeleAtlasVarno.h"
#include "polylines/feature/TPolilineaCoords.h"

// The junctions of a TeleAtlas delivery that only join two road elements, and the longer roads that these
// make.
//
// The network gives it the line of each element; such a road is one link, and is drawn once. Its file, a
// ".tabla_sim", is made by other programs.
class TTablaSimplific {
public:
    // The road runs from the far node of A through the junction to that of B. An element whose sign is
    // negative is drawn the other way.
    struct TTripet {
        long long junction, elementA, elementB, farA, farB;
        signed char signA, signB;
    };
    enum Answer { NotJoined, Exported, SentBefore };

    void Anyade(const TTripet& junction) { junctions_.push_back(junction); }
    void Reordena();
    bool Lee(const TStringNomFitx& file);  // false: there is none. Both throw as a job's steps do
    void Guarda(const TStringNomFitx& file) const;
    void CreaTablaTramos();

    bool HasJunction(long long id) const;
    int BuscaTramoUnidoPorTramito(long long element) const {
        return roadOfElement_.Teleatlas64_a_Varno32(element);
    }  // -1: none
    // True: it was the last one, and the line has become the whole road between those nodes.
    bool AnyadeTramo(TPolilineaCoords& line, long long element, long long& start, long long& end);
    // Exported: the line has the whole road's course
    Answer BuscaVector(long long element, TPolilineaCoords& line);
    void ResetEnviados();

private:
    struct TTramito {
        long long element;
        int sign, direction = 0;
        std::vector<TPuntoCoord> points{};
    };
    struct TTramoUnido {
        std::deque<TTramito> elements;
        long long start, end;
        size_t filled = 0;
        bool sent = false;

        void Invierte();
        void Exporta(TPolilineaCoords& line) const;
    };
    int RoadEndingAt(long long junction, long long element, long long farNode, int sign);

    std::vector<TTripet> junctions_;
    std::vector<TTramoUnido> roads_;
    TTablaTeleAtlasVarno roadOfElement_;
};
