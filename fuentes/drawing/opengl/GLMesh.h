#pragma once
#include <cstdint>
#include <span>

// Coloured triangles that are kept in the graphics card and drawn by one call.
//
// All but the destructor need the rendering context current. Any thread may destroy a mesh: its buffers are
// then deleted with the next one that is sent.
class GLMesh {
public:
    struct Vertex {
        float x, y, z;    // x and y are its texture coordinates too
        uint32_t colour;  // as TColorIG, with its alpha
    };

    GLMesh() = default;
    ~GLMesh();
    GLMesh(const GLMesh&) = delete;
    GLMesh& operator=(const GLMesh&) = delete;

    bool Loaded() const;  // false: to be sent, for the first time or because the context is another one
    void SetVertices(std::span<const Vertex> vertices);
    void SetTriangles(std::span<const uint16_t> corners);
    // Over all that was drawn before, however near, and leaving its depth for what follows.
    void DrawOverAll() const;
    long long Bytes() const { return static_cast<long long>(vertexBytes_ + 2 * cornerCount_); }

private:
    void MakeBuffers();

    unsigned buffers_[2] = {};  // vertices, corners
    int generation_ = 0;
    size_t vertexBytes_ = 0, cornerCount_ = 0;
};
