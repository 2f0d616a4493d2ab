// Vertices lie number by number in their buffers. Whoever includes this has buffers of positions and velocities.
#define fetch2(buffer, place) vec2(texelFetch(buffer, place).r, texelFetch(buffer, place + 1).r)
#define fetch3(buffer, place) vec3(fetch2(buffer, place), texelFetch(buffer, place + 2).r)

// Where a vertex was when this share of the way from the previous frame was done.
vec3 positionAt(int vertex, float frameWeight)
{
    return fetch3(positions, vertex * 3) - fetch3(velocities, vertex * 3) * (1 - frameWeight);
}
