// Polygons of any shape for OpenGL, which only fills convex ones.
#include <GL/gl.h>
#include <GL/glu.h>

#include "drawing/opengl/IDCOpenGL.h"

namespace {

// Above 0 where a ring turns from x towards y. Points must lie within 2^29.
int64_t Turn(const TPointIG& a, const TPointIG& b, const TPointIG& c) {
    // Within that limit a difference is at most 2^30, a product 2^60 and the result 2^61, which
    // fits in 64 bits.
    return (int64_t{b.x} - a.x) * (int64_t{c.y} - b.y) - (int64_t{c.x} - b.x) * (int64_t{b.y} - a.y);
}

// Cuts a ring into triangles: small ones by their ears, others and those that cross themselves by the
// even-odd rule, with new points where edges cross.
class GLTriangulator {
public:
    struct NewPoint {  // numbered from n on
        float x, y;
        unsigned from[4];
        float weight[4];
    };
    std::vector<unsigned> triangles;  // numbers of points, three each
    std::vector<NewPoint> added;

    // False: the ring is convex and has no triangles.
    bool Cut(const std::vector<TPointIG>& ring) {
        // Only a pointer is kept, so the ring must stay unchanged until Cut returns.
        points_ = ring.data();
        n_ = int(ring.size());
        triangles.clear();
        added.clear();
        const int turns = Turns();
        if (turns == 0) return false;
        if (turns != 1 || n_ > kMaxEars || !Ears()) EvenOdd();
        return true;
    }

private:
    static constexpr int kMaxEars = 100;  // their search takes the square of it

    // How often the ring turns around itself: 1 for a simple one, 0 for a convex one, -1 for others.
    int Turns() {
        double area = 0;
        int around = 0, left = 0, right = 0;
        TPointIG before;
        // Finds the edge that leads into point 0. It is normally the closing edge; when the last
        // point repeats the first, that one has no length and the last edge with a length is used.
        for (int i = n_ - 1; i > 0 && before == TPointIG(); i--) before = points_[i] - points_[i - 1];
        if (points_[0] != points_[n_ - 1]) before = points_[0] - points_[n_ - 1];
        for (int i = 0; i < n_; i++) {
            const TPointIG &a = points_[i], &b = points_[i + 1 < n_ ? i + 1 : 0], edge = b - a;
            area += double(a.x) * b.y - double(b.x) * a.y;
            // A repeated point gives no direction, so `before` keeps the last real edge for the
            // next comparison.
            if (edge == TPointIG()) continue;
            const int64_t turn = int64_t{before.x} * edge.y - int64_t{before.y} * edge.x;
            left += turn > 0;
            right += turn < 0;
            // Counts how often the edge direction swings through the positive x axis, up for a
            // left turn and down for a right one. In the square (0,0), (1,0), (1,1), (0,1) only
            // the step from edge (0,-1) to (1,0) does so: around is 1, with four left turns and no
            // right ones, hence convex. A figure of eight ends at 0.
            if (before.y < 0 && edge.y >= 0 && turn > 0) around++;
            if (before.y >= 0 && edge.y < 0 && turn < 0) around--;
            before = edge;
        }
        // `area` is twice the signed area. Its sign lets ES_CONCAVO judge rings of either
        // direction by one rule.
        side_ = area > 0 ? 1 : -1;
        return std::abs(around) != 1 ? -1 : left && right ? 1 : 0;
    }

    int Next(int i) const { return next_[size_t(i)]; }
    bool ES_CONCAVO(int a, int b, int c) const {
        return Turn(points_[a], points_[b], points_[c]) * side_ < 0;
    }
    bool IGUALES(int a, int b) const { return points_[a] == points_[b]; }
    // A point on an edge of the triangle counts as inside, since only a strictly concave turn
    // rules it out. Points that coincide with a corner do not, so a ring that touches itself at a
    // point can still be cut.
    bool esInterior(int m, int a, int b, int c) const {
        return !IGUALES(m, a) && !IGUALES(m, b) && !IGUALES(m, c) && !ES_CONCAVO(a, b, m) &&
               !ES_CONCAVO(b, c, m) && !ES_CONCAVO(c, a, m);
    }

    // Triangles fan out from one corner as long as they are ears; then the next corner has its turn.
    bool Ears() {
        next_.resize(size_t(n_));
        for (int i = 0; i < n_; i++) next_[size_t(i)] = i + 1 < n_ ? i + 1 : 0;
        int left = n_, corner = 0;
        // `idle` counts the corners tried in a row without a triangle. Once it exceeds the number
        // of those left, a whole round has found no ear and the ring is given up.
        for (int idle = 0; idle <= left; idle++, corner = Next(corner)) {
            for (int j = Next(corner); left > 2; left--, idle = 0) {
                const int k = Next(j);
                if (ES_CONCAVO(corner, j, k)) break;
                int m = Next(k);
                while (m != corner && !esInterior(m, corner, j, k)) m = Next(m);
                if (m != corner) break;
                // Linking the corner to k takes j out of the ring, and the next triangle starts
                // from k. With four points and nothing in the way, corner 0 gives 0 1 2, then 0 2
                // 3, and two points are left: n points make n - 2 triangles.
                for (int p : {corner, j, k}) triangles.push_back(unsigned(p));
                next_[size_t(corner)] = k;
                j = k;
            }
            if (left <= 2) return true;
        }
        return false;
    }

    static GLUtesselator* NewTesselator() {
        GLUtesselator* t = gluNewTess();
        using TFunction = _GLUfuncptr;
        gluTessProperty(t, GLU_TESS_WINDING_RULE, GLU_TESS_WINDING_ODD);
        gluTessNormal(t, 0, 0, 1);
        // With this one it makes no strips and fans.
        gluTessCallback(t, GLU_TESS_EDGE_FLAG_DATA, TFunction(+[](GLboolean, void*) {}));
        gluTessCallback(
            t, GLU_TESS_VERTEX_DATA, TFunction(+[](void* number, void* self) {
                // The pointer that GLU hands back is no address but the point's number, as passed
                // to gluTessVertex or set by the combine callback.
                static_cast<GLTriangulator*>(self)->triangles.push_back(unsigned(uintptr_t(number)));
            }));
        gluTessCallback(t, GLU_TESS_COMBINE_DATA,
                        TFunction(+[](double p[3], void* from[4], float weight[4], void** out, void* self) {
                            auto& me = *static_cast<GLTriangulator*>(self);
                            NewPoint point{float(p[0]), float(p[1]), {}, {}};
                            for (int i = 0; i < 4; i++) {
                                // GLU gives null for sources it does not use. That becomes point
                                // 0, which does no harm as its weight is 0.
                                point.from[i] = unsigned(uintptr_t(from[i]));
                                point.weight[i] = weight[i];
                            }
                            *out = reinterpret_cast<void*>(uintptr_t(me.n_) + me.added.size());
                            me.added.push_back(point);
                        }));
        return t;
    }

    void EvenOdd() {
        // One tesselator serves all triangulators. Its callbacks find the current one through
        // `this`, passed as polygon data, so two threads must not get here at once.
        static GLUtesselator* const tesselator = NewTesselator();
        // Ears may have left some triangles before it gave up.
        triangles.clear();
        gluTessBeginPolygon(tesselator, this);
        gluTessBeginContour(tesselator);
        for (int i = 0; i < n_; i++) {
            double p[] = {double(points_[i].x), double(points_[i].y), 0};
            gluTessVertex(tesselator, p, reinterpret_cast<void*>(uintptr_t(i)));
        }
        gluTessEndContour(tesselator);
        gluTessEndPolygon(tesselator);
    }

    const TPointIG* points_ = nullptr;
    int n_ = 0, side_ = 1;
    std::vector<int> next_;
};

// One polygon on its way to OpenGL; used again for the next one.
struct GLPolygon {
    std::vector<TPointIG> ring;
    std::vector<float> xyz, st;  // three for each point, and two or none
    GLTriangulator cutter;

    void Start(int n) {
        ring.clear();
        xyz.clear();
        st.clear();
        ring.reserve(size_t(n));
    }
    void Add(const TPointIG& p, float z) {
        // Only the ring, from which the cuts are computed, is held within Turn's limit; xyz keeps
        // the given position for drawing.
        const int far = 1 << 29;
        ring.push_back({std::clamp(p.x, -far, far), std::clamp(p.y, -far, far)});
        xyz.insert(xyz.end(), {float(p.x), float(p.y), z});
    }
    void AddTexture(const void* texcoords, int type, int i) {
        if (type == GL_FLOAT) {
            const float* from = static_cast<const float*>(texcoords) + 2 * i;
            st.insert(st.end(), {from[0], from[1]});
        } else {
            const short* from = static_cast<const short*>(texcoords) + 2 * i;
            st.insert(st.end(), {float(from[0]), float(from[1])});
        }
    }

    // `known`: it is convex.
    bool Draw(bool known) {
        const bool concave = !known && ring.size() > 3 && cutter.Cut(ring);
        if (concave)
            for (const GLTriangulator::NewPoint& p : cutter.added) {
                // The sources of a new point may themselves be new ones. Points are therefore
                // appended in the order of their numbers, each before the next is mixed.
                auto mixed = [&](const std::vector<float>& values, unsigned width, unsigned k) {
                    float sum = 0;
                    for (int i = 0; i < 4; i++) sum += p.weight[i] * values[p.from[i] * width + k];
                    return sum;
                };
                const float z = mixed(xyz, 3, 2);
                xyz.insert(xyz.end(), {p.x, p.y, z});
                if (st.empty()) continue;
                const float s = mixed(st, 2, 0), t = mixed(st, 2, 1);
                st.insert(st.end(), {s, t});
            }

        glDisableClientState(GL_COLOR_ARRAY);
        glDisableClientState(GL_TEXTURE_COORD_ARRAY);
        glEnableClientState(GL_VERTEX_ARRAY);
        // These are addresses in our own memory, so no GL_ARRAY_BUFFER may be bound here: OpenGL
        // would read them as offsets into it. That is why GLMesh unbinds its buffers after use.
        glVertexPointer(3, GL_FLOAT, 0, xyz.data());
        if (!st.empty()) {
            glEnableClientState(GL_TEXTURE_COORD_ARRAY);
            glTexCoordPointer(2, GL_FLOAT, 0, st.data());
        }
        if (concave)
            glDrawElements(GL_TRIANGLES, GLsizei(cutter.triangles.size()), GL_UNSIGNED_INT,
                           cutter.triangles.data());
        else
            glDrawArrays(GL_POLYGON, 0, GLsizei(ring.size()));
        glDisableClientState(GL_VERTEX_ARRAY);
        glDisableClientState(GL_TEXTURE_COORD_ARRAY);
        return concave;
    }
};

GLPolygon& Polygon_Buffer(int n) {
    static GLPolygon polygon;  // of the painting thread
    polygon.Start(n);
    return polygon;
}

}  // namespace

bool IDCOpenGL::DrawElements_sh_concavos(short* v, int n, void* texcoords, int tex_type, int components) {
    if (n <= 0) return false;
    GLPolygon& polygon = Polygon_Buffer(n);
    for (int i = 0; i < n; i++, v += components) {
        polygon.Add({v[0], v[1]}, components > 2 ? v[2] : 0);
        if (texcoords) polygon.AddTexture(texcoords, tex_type, i);
    }
    return polygon.Draw(false);
}

bool IDCOpenGL::Polygon_Adv(const TPointIG* points, int n, void* texcoords, int tex_type,
                            unsigned char* shape, bool) {
    if (n <= 0) return false;
    TPointIG corner = points[0];  // where hatches begin
    if (hatch_bound && !texcoords)
        for (int i = 1; i < n; i++) corner = {min_i(corner.x, points[i].x), min_i(corner.y, points[i].y)};

    GLPolygon& polygon = Polygon_Buffer(n);
    for (int i = 0; i < n; i++) {
        // A point equal to the one before is skipped together with its texture coordinates; i
        // still counts the given points, so the two stay matched.
        if (i && points[i] == points[i - 1]) continue;
        polygon.Add(points[i], 0);
        if (texcoords)
            polygon.AddTexture(texcoords, tex_type, i);
        else if (hatch_bound)
            polygon.st.insert(polygon.st.end(),
                              {float(points[i].x) - float(corner.x), float(points[i].y) - float(corner.y)});
    }
    // The low two bits of *shape remember the answer for the caller: 1 is convex, 2 was cut into
    // triangles. Only 1 saves work, because the triangles themselves are not kept. A caller that
    // changes the points must clear these bits.
    const bool known = shape && (*shape & 3) == 1;
    const bool concave = polygon.Draw(known);
    // The other bits are preserved: 0x84 becomes 0x86 for a concave polygon and 0x85 for a convex
    // one.
    if (shape && !known) *shape = (unsigned char)((*shape & ~3) | (concave ? 2 : 1));
    return concave;
}
