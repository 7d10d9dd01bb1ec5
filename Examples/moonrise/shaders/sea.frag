// The moon rising from the sea at dusk. Nothing in it moves, so it is drawn only once.
varying vec2 v_TexCoord;

#define ASPECT 1.7778
#define HORIZON 0.70
#define MOON vec2(1.33, 0.50)

float random(vec2 cell) {
	vec3 mixed = frac(cell.xyx * 0.1031);
	mixed += dot(mixed, mixed.yzx + 33.33);
	return frac((mixed.x + mixed.y) * mixed.z);
}

float swell(vec2 place) {
	vec2 cell = floor(place);
	vec2 share = smoothstep(0.0, 1.0, frac(place));
	return lerp(lerp(random(cell), random(cell + vec2(1.0, 0.0)), share.x),
	            lerp(random(cell + vec2(0.0, 1.0)), random(cell + vec2(1.0, 1.0)), share.x), share.y);
}

float rough(vec2 place) {
	return 0.55 * swell(place) + 0.3 * swell(place * 2.1 + 17.0) + 0.15 * swell(place * 4.3 + 41.0);
}

vec3 dusk(vec2 place) {
	float low = saturate(place.y / HORIZON);
	vec3 color = lerp(vec3(0.03, 0.05, 0.16), vec3(0.17, 0.19, 0.42), low * low);
	color = lerp(color, vec3(0.85, 0.47, 0.45), pow(low, 9.0) * (0.35 + 0.3 * place.x));
	float away = length(place - MOON);
	return color + vec3(1.0, 0.78, 0.55) * (0.45 * exp(-away * 9.0) + 0.12 * exp(-away * 2.6));
}

vec3 sky(vec2 place) {
	vec3 color = dusk(place);
	vec2 cell = floor(place * 60.0);
	vec2 star = cell + 0.2 + 0.6 * vec2(random(cell + 71.0), random(cell + 193.0));
	color += step(0.93, random(cell)) * random(cell + 7.0) * saturate(1.0 - place.y * 1.9) *
	         (1.0 - smoothstep(0.0, 0.1, length(place * 60.0 - star)));

	vec3 moon = lerp(vec3(0.92, 0.80, 0.66), vec3(1.0, 0.96, 0.85), smoothstep(0.3, 0.62, rough(place * 21.0)));
	color = lerp(moon, color, smoothstep(0.099, 0.1005, length(place - MOON)));

	float cloud = smoothstep(0.52, 0.85, rough(place * vec2(2.2, 34.0))) * smoothstep(0.48, 0.62, place.y);
	return lerp(color, dusk(place) * vec3(0.72, 0.66, 0.8), 0.8 * cloud);
}

vec3 sea(vec2 place) {
	float below = place.y - HORIZON;
	float far = 1.0 / (below + 0.035);
	float wave = rough(vec2((place.x - MOON.x) * far * 2.2, far * 17.0));
	vec3 color = dusk(vec2(place.x, HORIZON - below * (0.9 + 1.2 * wave) - 0.02)) * vec3(0.5, 0.56, 0.68);
	float aside = (place.x - MOON.x) / (0.075 + 0.38 * below);
	float path = exp(-aside * aside);
	return color + vec3(1.0, 0.84, 0.62) * path * (0.08 + 0.75 * smoothstep(0.78 - 0.3 * path, 0.85, wave));
}

void main() {
	vec2 place = vec2(v_TexCoord.x * ASPECT, v_TexCoord.y);
	vec3 color = lerp(sky(place), sea(max(place, vec2(0.0, HORIZON))), smoothstep(-0.001, 0.001, place.y - HORIZON));
	// A little grain keeps the gradients from showing steps.
	gl_FragColor = vec4(color + (random(floor(place * 1080.0)) - 0.5) / 255.0, 1.0);
}
